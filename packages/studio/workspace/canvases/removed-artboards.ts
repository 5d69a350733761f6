// A canvas page goes on drawing the artboards that the founder removed, and its registry would bring them back.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { jsonText } from '../files/json.ts'
import { artboardKey } from './artboard-screens.ts'
import { readCanvasRegistryEntry, registryPlace } from './registry.ts'

/** Working-tree paths of the registries that change, with their new texts; null for one that goes with its page. */
export function registriesWithout(
  workspaceRoot: string,
  removedScreens: readonly WorkspaceScreen[],
  removedPages: ReadonlySet<string>,
): Map<string, string | null> {
  const artboards = removedScreens.filter(screen => screen.artboard)
  const changes = new Map<string, string | null>()
  for (const fileName of new Set(artboards.map(screen => screen.sourcePath))) {
    const registry = readCanvasRegistryEntry(workspaceRoot, fileName)?.registry
    if (!registry) continue
    const path = registryPlace(workspaceRoot, fileName)
    const keys = artboards
      .filter(screen => screen.sourcePath === fileName)
      .map(({ artboard }) => artboardKey(artboard!))
    const removed = [...new Set([...(registry.removed ?? []), ...keys])]
    changes.set(path, removedPages.has(fileName) ? null : jsonText({ ...registry, removed }))
  }
  return changes
}
