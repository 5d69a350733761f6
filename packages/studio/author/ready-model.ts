import { STUDIO_DEFAULT_MODEL } from '@shared/studio/default-model.ts'
import { requireNativeModel } from './models.ts'
import type { AuthorRuntime } from './runtime.ts'

/** One of each agent tool, the usual one first. */
const USUAL_MODELS = [STUDIO_DEFAULT_MODEL, 'codex:gpt-6.2-sol', 'deepseek:deepseek-flash']

type Tools = Pick<AuthorRuntime, 'assertNativeRuntimeReady' | 'providerEnvironment' | 'safeEnvironment'>

/** Who designs where nobody chose: the first whose tool can serve on this device. */
export async function readyStudioModel(runtime: Tools): Promise<string> {
  for (const model of USUAL_MODELS) {
    const { engine } = requireNativeModel(model)
    try {
      const provided = await runtime.providerEnvironment(engine)
      await runtime.assertNativeRuntimeReady(engine, { ...runtime.safeEnvironment(), ...provided })
      return model
    } catch {
      // Its turn would end with the same reason.
    }
  }
  // Says what to install.
  return STUDIO_DEFAULT_MODEL
}
