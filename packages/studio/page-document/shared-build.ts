// The component screens of a page are built as one. One that can't be built is left out and named, so that it doesn't
// take the others with it.
import { buildJavascript, type JavascriptBuild } from '../bundle/build-javascript.ts'
import { WorkspaceBundleError } from '../bundle/bundle-error.ts'
import type { ModulePolicy } from '../bundle/module-policy.ts'

export interface SharedBuild<Module> {
  policy: ModulePolicy
  build: JavascriptBuild
  modules: Module[]
  /** By screen id. */
  failures: Map<string, Error>
}

export async function buildShared<Module extends { id: string }>(
  modules: Module[],
  policyFor: (modules: Module[]) => ModulePolicy,
): Promise<SharedBuild<Module>> {
  const buildOf = async (chosen: Module[], failures = new Map<string, Error>()) => {
    const policy = policyFor(chosen)
    return { policy, build: await buildJavascript(policy), modules: chosen, failures }
  }
  try {
    return await buildOf(modules)
  } catch (error) {
    if (!(error instanceof WorkspaceBundleError)) throw error
    const failures = new Map<string, Error>()
    await Promise.all(
      modules.map(module => buildOf([module]).catch((failure: Error) => failures.set(module.id, failure))),
    )
    // Each is sound, but they are too many for one document.
    if (failures.size === 0) throw error
    return buildOf(
      modules.filter(({ id }) => !failures.has(id)),
      failures,
    )
  }
}
