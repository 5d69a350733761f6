import type { ActionType, JsonObject } from '@quorvane/api-server'
import { actionTitle as definedTitle } from '@quorvane/operating-contracts'
import { recordOf, wordsOf } from './loose.ts'

/** The one-line name of an action, in the queue and in its Initiative's ledger alike. */
export function actionTitle(
  type: ActionType,
  payload: JsonObject | null | undefined,
  missionTitle: string | null,
): string {
  const given = payload ?? {}
  switch (type) {
    case 'generate_media':
      return `Review video — ${wordsOf(recordOf(given.request).title) ?? 'Untitled'}`
    default:
      return definedTitle(type, given, missionTitle)
  }
}
