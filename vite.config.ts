import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const server = 'http://127.0.0.1:3200'

export default defineConfig({
  root: 'src/renderer',
  // One build serves both the application's own address and the local server's.
  base: './',
  resolve: { tsconfigPaths: true },
  plugins: [react()],
  build: {
    outDir: '../../dist/renderer',
    emptyOutDir: true,
    target: 'chrome125',
    // The content policy allows fonts and scripts from files; small assets stay files too.
    assetsInlineLimit: 0,
  },
  server: { proxy: { '/trpc': server, '/api': server, '/media': server } },
})
