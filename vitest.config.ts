import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

const DRIVES_AGENT_TOOLS = /native-runtime\/(engines|turns)\/|run-native-creator|design-(turn|day)/

/** A fresh clone doesn't know yet which files take longest, and one of them started last would keep all waiting. */
class AgentToolsFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files)
    const isFirst = ({ moduleId }: TestSpecification) => DRIVES_AGENT_TOOLS.test(moduleId)
    return [...sorted.filter(isFirst), ...sorted.filter(file => !isFirst(file))]
  }
}

const resolve = { tsconfigPaths: true }

/** For a busy machine: many tests start processes, and only a failing one waits this long. */
const patience = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 15_000 } } }

export default defineConfig({
  test: {
    sequence: { sequencer: AgentToolsFirst },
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
