import { BuildMemory } from '../workspace/files/build-memory.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import type { ExecutePreview, PreviewResult } from './preview.ts'

/** In characters of pictures and documents: two looks at forty large screens. */
const BUDGET = 160 * 1024 * 1024

/** Renders each document once: it comes out the same while neither it nor what it loads has changed. */
export function rememberPreviews(execute: ExecutePreview): ExecutePreview {
  const remembered = new BuildMemory<PreviewResult>(BUDGET)
  return async input => {
    const { signal, committedProject, document, ...wishes } = input
    if (committedProject) return execute(input)
    const key = sha256(JSON.stringify([sha256(document), wishes]))
    const known = remembered.recall(key)
    if (known) return known
    const startedAt = Date.now()
    const result = await execute(input)
    const { checks, loadedFiles, ok, screenshot = '', screenshotHiDpi = '' } = result
    // A failure may pass by itself, so the next look is a new one.
    if (ok && checks && loadedFiles)
      remembered.keep(
        key,
        startedAt,
        loadedFiles,
        result,
        document.length + screenshot.length + screenshotHiDpi.length,
      )
    return result
  }
}
