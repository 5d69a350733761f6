import { defineConfig } from 'vitest/config'

const resolve = { tsconfigPaths: true }

/** For a busy machine: many tests start processes, and only a failing one waits this long. */
const patience = { testTimeout: 60_000, hookTimeout: 60_000, expect: { poll: { timeout: 15_000 } } }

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
          ...patience,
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
          ...patience,
        },
      },
      {
        resolve,
        test: {
          // Real Chromium and the built application; needs `npm run build` first.
          name: 'browser',
          environment: 'node',
          include: ['tests/**/*.test.ts', 'packages/**/*.browser.test.ts', 'src/main/**/*.browser.test.ts'],
          ...patience,
          maxWorkers: 4,
          // After the others: these measure patience in seconds and want the cores to themselves.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
