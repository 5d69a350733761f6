import { defineConfig } from 'vitest/config'
import { BaseSequencer, type Reporter, type TestModule, type TestSpecification } from 'vitest/node'

const DRIVES_AGENT_TOOLS = /native-runtime\/(engines|turns)\/|run-native-creator|design-(turn|day)/

/** A fresh clone doesn't know yet which files take longest, and one of them started last would keep all waiting. */
class AgentToolsFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files)
    const isFirst = ({ moduleId }: TestSpecification) => DRIVES_AGENT_TOOLS.test(moduleId)
    return [...sorted.filter(isFirst), ...sorted.filter(file => !isFirst(file))]
  }
}

const LONGEST_FILE_MS = 30 * 60_000

/** No limit of a test ends one that blocks its own process. This names its file, and fails the run. */
class EndOfWaiting implements Reporter {
  readonly #waiting = new Map<string, NodeJS.Timeout>()

  onTestModuleQueued({ moduleId }: TestModule) {
    const end = () => {
      console.error(`✗ ${moduleId} didn’t come to its end.`)
      process.exit(1)
    }
    this.#waiting.set(moduleId, setTimeout(end, LONGEST_FILE_MS).unref())
  }
  onTestModuleEnd({ moduleId }: TestModule) {
    clearTimeout(this.#waiting.get(moduleId))
  }
}

const resolve = { tsconfigPaths: true }

/** For a busy machine: many tests start processes, and only a failing one waits this long. */
const patience = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 15_000 } } }

export default defineConfig({
  test: {
    sequence: { sequencer: AgentToolsFirst },
    reporters: ['default', new EndOfWaiting()],
    projects: [
      {
        resolve,
        test: {
          name: 'node',
          environment: 'node',
          include: ['src/{main,preload,shared}/**/*.test.ts', 'packages/**/*.test.ts'],
          exclude: ['packages/api-server/**', '**/*.browser.test.ts', '**/node_modules/**'],
          ...patience,
        },
      },
      {
        resolve,
        test: {
          name: 'server',
          environment: 'node',
          include: ['packages/api-server/**/*.test.ts'],
          // To load the whole server anew for each file would take longer than its tests.
          isolate: false,
          restoreMocks: true,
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
