import { expect, test } from 'vitest'
import { readyStudioModel } from './ready-model.ts'
import type { AuthorEngine } from './runtime.ts'

test.each<[ready: AuthorEngine[], model: string]>([
  [['claude', 'codex', 'deepseek'], 'claude-code:claude-opus-5-5'],
  [['codex', 'deepseek'], 'codex:gpt-6.2-sol'],
  [['deepseek'], 'deepseek:deepseek-flash'],
  [[], 'claude-code:claude-opus-5-5'],
])('of %j, %s designs where nobody chose', async (ready, model) => {
  const tools = {
    safeEnvironment: () => ({ PATH: '/bin' }),
    async providerEnvironment(engine: AuthorEngine) {
      if (engine === 'deepseek' && !ready.includes(engine)) throw new Error('Add your DeepSeek API key.')
      return {}
    },
    async assertNativeRuntimeReady(engine: AuthorEngine) {
      if (!ready.includes(engine)) throw new Error('It is not installed on this device.')
      return { cli: engine }
    },
  }
  expect(await readyStudioModel(tools)).toBe(model)
})
