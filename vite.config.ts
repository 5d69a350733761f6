import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

/**
 * The API server of this machine. The page's own address is kept: the server refuses calls that seem to come from another
 * site.
 */
const server = {
  target: `http://127.0.0.1:${process.env.QUORVANE_PORT || 3200}`,
  changeOrigin: false,
  ws: true,
}

// Added after the page was bundled: a plain script that must stay one, to run before the first paint.
const themeBeforePaint: Plugin = {
  name: 'theme-before-paint',
  transformIndexHtml: {
    order: 'post',
    handler: () => [{ tag: 'script', attrs: { src: './theme.js' }, injectTo: 'head-prepend' }],
  },
}

export default defineConfig({
  root: 'src/renderer',
  // One build serves both the application's own address and the local server's.
  base: './',
  resolve: { tsconfigPaths: true },
  plugins: [react(), themeBeforePaint],
  build: {
    outDir: '../../dist/renderer',
    emptyOutDir: true,
    target: 'chrome125',
    // The content policy allows fonts and scripts from files; small assets stay files too.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 800,
  },
  server: {
    // A plain browser's way in, live streams too, and the proof that it asks for.
    proxy: { '/at/': server, '/own-server': server },
  },
})
