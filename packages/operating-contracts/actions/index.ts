import { caseAction, caseCommandSchema } from './act-on-case.ts'
import { type ActionDefinition, type StoredPayload, wordsOf } from './action-definition.ts'
import { approvePlanAction } from './approve-initiative-plan.ts'
import { changePlanAction } from './change-initiative-plan.ts'
import { operationAction } from './execute-workspace-mcp.ts'
import { generateMediaAction } from './generate-media.ts'
import { publishPostAction } from './publish-social-post.ts'
import { adActionTitle, runAdAction } from './run-ad.ts'
import { startBuildAction } from './start-build.ts'
import { changeRuleAction } from './update-operating-document.ts'

export type { CaseCommand } from './act-on-case.ts'
export type { ActionDefinition, Risk, StoredPayload } from './action-definition.ts'
export { defineAction, RISKS } from './action-definition.ts'
export {
  adActionTitle,
  approvePlanAction,
  caseAction,
  caseCommandSchema,
  changePlanAction,
  changeRuleAction,
  generateMediaAction,
  operationAction,
  publishPostAction,
  runAdAction,
  startBuildAction,
}

/** Whoever adds a type of action lists it here. */
const DEFINITIONS: readonly ActionDefinition[] = [
  approvePlanAction,
  changePlanAction,
  operationAction,
  startBuildAction,
  changeRuleAction,
  caseAction,
  publishPostAction,
  runAdAction,
  generateMediaAction,
]

const definitionOf = (type: string) => DEFINITIONS.find(definition => definition.type === type)

/** What kind of thing is decided, for the middle of a sentence. */
export const actionName = (type: string) => definitionOf(type)?.name ?? `“${type.replaceAll('_', ' ')}”`

/** What an approval of this very payload does; null where its card must show that in another way. */
export function actionEffect(type: string, payload: StoredPayload | null | undefined): string | null {
  const definition = definitionOf(type)
  const read = definition?.effect && definition.payload.safeParse(payload)
  return read?.success ? definition!.effect!(read.data) : null
}

const recordOf = (value: unknown) =>
  typeof value === 'object' && value !== null ? (value as StoredPayload) : {}

const humanised = (name: string) =>
  name
    .replace(/^mcp__[^_]+__/, '')
    .replace(/[_-]+/g, ' ')
    .trim()

/** The one-line name of an action, wherever it is mentioned; also of a type that this version doesn't know. */
export function actionTitle(
  type: string,
  payload: StoredPayload | null | undefined,
  initiativeTitle: string | null,
): string {
  const given = payload ?? {}
  const definition = definitionOf(type)
  if (definition) return definition.title(given, initiativeTitle)
  const target = wordsOf(recordOf(given.contract).target)
  return (
    wordsOf(recordOf(given.actionPreview).summary) ??
    (target && `Approve outcome contract — ${target}`) ??
    wordsOf(given.description) ??
    humanised(wordsOf(given.toolName) ?? type)
  )
}
