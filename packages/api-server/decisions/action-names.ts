import type { ActionType } from './records.ts'

const NAMES = new Map<ActionType, string>([
  ['approve_initiative_plan', 'a plan'],
  ['change_initiative_plan', 'a plan change'],
  ['update_operating_document', 'a rule change'],
  ['start_build', 'a Build'],
  ['publish_social_post', 'a post'],
  ['run_ad', 'an ad'],
  ['generate_media', 'a video'],
  ['execute_workspace_mcp', 'a business operation'],
])

/** What kind of thing is decided, for the middle of a sentence. */
export const actionName = (type: ActionType): string => NAMES.get(type) ?? `“${type.replaceAll('_', ' ')}”`
