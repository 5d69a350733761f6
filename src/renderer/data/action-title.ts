import type { ActionType, JsonObject } from '@quorvane/api-server'
import { operationActionSchema } from '@quorvane/operating-contracts'
import { recordOf, wordsOf } from './loose.ts'
import { adActionTitle, socialPostTitle } from './publishing.model.ts'

const humanised = (name: string) =>
  name
    .replace(/^mcp__[^_]+__/, '')
    .replace(/[_-]+/g, ' ')
    .trim()

/** The one-line name of an action, in the queue and in its Initiative's ledger alike. */
export function actionTitle(
  type: ActionType,
  payload: JsonObject | null | undefined,
  missionTitle: string | null,
): string {
  const given = payload ?? {}
  const initiative = wordsOf(given.initiativeTitle) ?? (missionTitle || 'Untitled')
  switch (type) {
    case 'execute_workspace_mcp': {
      const operation = operationActionSchema.safeParse(given)
      return operation.success ? operation.data.preparation.definition.contract.title : 'Business operation'
    }
    case 'start_build':
      return `Build — ${wordsOf(given.title) ?? 'Untitled'}`
    case 'publish_social_post':
      return socialPostTitle(given)
    case 'run_ad':
      return adActionTitle(given) ?? 'Ad'
    case 'generate_media':
      return `Review video — ${wordsOf(recordOf(given.request).title) ?? 'Untitled'}`
    case 'update_operating_document':
      return `Review rule change — ${wordsOf(given.title) ?? wordsOf(given.slug) ?? 'Untitled'}`
    case 'change_initiative_plan':
      return `Review plan change — ${initiative}`
    case 'approve_initiative_plan':
      return `Review Initiative Plan — ${initiative}`
    default: {
      const summary = wordsOf(recordOf(given.actionPreview).summary)
      const target = wordsOf(recordOf(given.contract).target)
      return (
        summary ??
        (target && `Approve outcome contract — ${target}`) ??
        wordsOf(given.description) ??
        humanised(wordsOf(given.toolName) ?? type)
      )
    }
  }
}
