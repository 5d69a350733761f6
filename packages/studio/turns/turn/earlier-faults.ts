// What a page had before the founder's change is no reason to fail or to mend it. They hear of it once.
import type { ConversationMessage } from '@shared/studio/project.ts'
import type { DesignCheckRule } from '../../checks/design-checks.ts'
import type { PreviewFaults } from '../../preview/preview.ts'
import { fewNames } from '../../workspace/screens/names.ts'
import type { PreviewedScreen } from '../loop/diagnostics.ts'

type Fault = DesignCheckRule | 'file' | 'script'

const NAMES: Record<Fault, [one: string, more: string]> = {
  'text-contrast': ['1 text that is hard to read', '# texts that are hard to read'],
  'hit-target': ['1 control that is small to press', '# controls that are small to press'],
  'horizontal-overflow': ['1 part that is wider than the screen', '# parts that are wider than the screen'],
  'overlapping-text': ['1 text that lies over another', '# texts that lie over others'],
  'clipped-text': ['1 text that is cut off', '# texts that are cut off'],
  file: ['1 file that is missing or on the web', '# files that are missing or on the web'],
  script: ['1 script error', '# script errors'],
  'dark-mode': ['no dark mode', 'no dark mode'],
}

const LIST = new Intl.ListFormat('en')
/** Said besides of each file that doesn't load. */
const OF_A_FILE = /^Failed to load resource|own files alone\.$/

function* kindsOf({ assetErrors, consoleErrors, findings }: PreviewFaults): Generator<Fault> {
  for (const { rule, severity } of findings) if (severity === 'blocking') yield rule
  for (const _ of assetErrors) yield 'file'
  for (const { message } of consoleErrors) if (!OF_A_FILE.test(message)) yield 'script'
}

/** Of the screens that no earlier answer has named. */
export function earlierFaultsNote(
  previewed: readonly PreviewedScreen[],
  conversation: readonly ConversationMessage[],
): ConversationMessage['earlierFaults'] | undefined {
  const told = new Set(conversation.flatMap(({ earlierFaults }) => earlierFaults?.screenIds ?? []))
  const counts = new Map<Fault, number>()
  const screens = previewed.flatMap(({ screen, preview }) => {
    const kinds = told.has(screen.id) || !preview.earlierFaults ? [] : [...kindsOf(preview.earlierFaults)]
    for (const kind of kinds) counts.set(kind, (counts.get(kind) ?? 0) + 1)
    return kinds.length ? [screen] : []
  })
  if (!screens.length) return undefined
  const named = fewNames(screens.map(({ name }) => name))
  const faults = (Object.keys(NAMES) as Fault[]).flatMap(kind => {
    const count = counts.get(kind)
    return count ? [NAMES[kind][count === 1 ? 0 : 1].replace('#', String(count))] : []
  })
  return {
    screenIds: screens.map(({ id }) => id),
    text: `Left as before on ${named}: ${LIST.format(faults)}.`,
  }
}
