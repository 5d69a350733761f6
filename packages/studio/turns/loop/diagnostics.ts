// What keeps a design from being shown as it is: faults that a machine can tell, in the author's own terms.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { placesOf } from '../../bundle/bundle-error.ts'
import type { PreviewResult } from '../../preview/preview.ts'
import { redactedFailure } from '../../redaction/redact.ts'

export interface PreviewedScreen {
  screen: WorkspaceScreen
  preview: PreviewResult
}

interface Previews {
  /** As tall as their previews measured. */
  screens: WorkspaceScreen[]
  /** One for each screen, or none when they could not be made. */
  previewed: PreviewedScreen[]
  diagnostics: string[]
}

export async function previewAll(
  { workspaceRoot, isFaithful }: { workspaceRoot: string; isFaithful: boolean },
  discoverScreens: () => WorkspaceScreen[],
  previewScreens: (screens: WorkspaceScreen[]) => Promise<PreviewedScreen[]>,
): Promise<Previews> {
  const failed = (diagnostic: string, screens: WorkspaceScreen[] = []): Previews => ({
    screens,
    previewed: [],
    diagnostics: [diagnostic],
  })
  const words = (error: unknown) => redactedFailure(error, { workspaceRoot })
  let screens: WorkspaceScreen[]
  try {
    screens = discoverScreens()
  } catch (error) {
    return failed(`Screen discovery failed: ${words(error)}`)
  }
  if (!screens.length) return failed('No renderable workspace screens were discovered.')
  try {
    const previewed = (await previewScreens(screens)).map(atMeasuredHeight)
    const diagnostics = new Set(previewed.flatMap(item => faultsOf(item, isFaithful)))
    return { screens: previewed.map(({ screen }) => screen), previewed, diagnostics: [...diagnostics] }
  } catch (error) {
    const { diagnostics, ...previews } = failed(`Workspace preview failed: ${words(error)}`, screens)
    return { ...previews, diagnostics: [...new Set([...diagnostics, ...placesOf(error)])] }
  }
}

const atMeasuredHeight = ({ screen, preview }: PreviewedScreen): PreviewedScreen => ({
  screen: { ...screen, height: Math.max(screen.height, preview.metrics.height) },
  preview,
})

/** A faithful copy of a product keeps the design faults that the product has. */
function faultsOf({ screen: { id }, preview }: PreviewedScreen, isFaithful: boolean): string[] {
  const { ok, reason = 'preview did not pass', consoleErrors, assetErrors, tokenErrors, checks } = preview
  return [
    ...(ok ? [] : [`${id}: ${reason}`]),
    ...consoleErrors
      .filter(({ level }) => level === 'error')
      .map(({ message }) => `${id}: console error: ${message}`),
    ...assetErrors.map(({ type = 'other', url }) => `${id}: blocked ${type} asset ${url}.`),
    ...tokenErrors.map(
      ({ file, line, column, rule, message }) => `${file}:${line}:${column} [${rule}] ${message}`,
    ),
    ...(isFaithful ? [] : (checks?.findings ?? []))
      .filter(({ severity }) => severity === 'blocking')
      .map(
        ({ rule, selector, text, detail }) =>
          `${id}: [${rule}] ${selector}${text && ` "${text}"`}: ${detail}`,
      ),
  ]
}
