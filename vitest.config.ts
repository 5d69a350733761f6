import { defineConfig } from 'vitest/config'

const resolve = { tsconfigPaths: true }

export default defineConfig({
  test: {
    projects: [
      {
        resolve,
        test: {
          name: 'node',
          environment: 'node',
          include: ['src/{main,preload,shared}/**/*.test.ts', 'packages/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
          testTimeout: 20_000,
        },
      },
      {
        resolve,
        test: {
          name: 'renderer',
          environment: 'jsdom',
          include: ['src/renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['src/renderer/testing/setup.ts'],
          pool: 'threads',
          isolate: false,
          testTimeout: 20_000,
        },
      },
      {
        resolve,
        test: {
          // Real Chromium and the built application; needs `npm run build` first.
          name: 'browser',
          environment: 'node',
          include: ['tests/**/*.test.ts', 'packages/**/*.browser.test.ts', 'src/main/**/*.browser.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 15_000 } },
          maxWorkers: 4,
          // After the others: these measure patience in seconds and want the cores to themselves.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
