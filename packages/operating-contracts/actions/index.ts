import type { z } from 'zod'
import { type ActionDefinition, recordOf, type StoredPayload, wordsOf } from './action-definition.ts'
import * as definitions from './definitions.ts'

export type { CaseCommand } from './act-on-case.ts'
export { caseCommandSchema } from './act-on-case.ts'
export type { ActionDefinition, Risk, StoredPayload } from './action-definition.ts'
export { counted, defineAction, RISKS } from './action-definition.ts'
export * from './definitions.ts'
export { adActionTitle } from './run-ad.ts'

const DEFINITIONS: ActionDefinition[] = Object.values(definitions)
type Definition = (typeof definitions)[keyof typeof definitions]

type Payloads = { [One in Definition as One['type']]: z.output<One['payload']> } & {
  /** Of a type that this version doesn't know, or not as its schema wants it: shown as it is. */
  unknown: StoredPayload
}

/** A proposal as it was read, once: whoever shows or decides it trusts its payload. */
export type Action = { [Type in keyof Payloads]: { type: Type; payload: Payloads[Type] } }[keyof Payloads]
export type ActionKind = Action['type']
export type PayloadOf<Kind extends ActionKind> = Payloads[Kind]

const definitionOf = (type: string) => DEFINITIONS.find(definition => definition.type === type)

export function readAction(type: string, stored: StoredPayload | null | undefined): Action {
  const read = definitionOf(type)?.payload.safeParse(stored)
  return (read?.success ? { type, payload: read.data } : { type: 'unknown', payload: stored ?? {} }) as Action
}

/** What an action of this kind covers; null for any other. */
export const payloadOf = <Kind extends ActionKind>({ type, payload }: Action, kind: Kind) =>
  type === kind ? (payload as PayloadOf<Kind>) : null

/** What kind of thing is decided, for the middle of a sentence. */
const actionName = (type: string) => definitionOf(type)?.name ?? `“${type.replaceAll('_', ' ')}”`

const LONGEST_SUBJECT = 100

/** One action among others of its kind, for the middle of a sentence: a Build “Prices”. */
export function actionReference(type: string, payload: StoredPayload): string {
  const [line = ''] = definitionOf(type)?.subject?.(payload)?.trim().split('\n') ?? []
  const letters = [...line]
  const subject = letters.length > LONGEST_SUBJECT ? `${letters.slice(0, LONGEST_SUBJECT).join('')}…` : line
  return subject ? `${actionName(type)} “${subject}”` : actionName(type)
}

export const isRevisable = (type: string) => definitionOf(type)?.revisable === true

/** What an approval of this very payload does; null where its card must show that in another way. */
export const actionEffect = ({ type, payload }: Action): string | null =>
  definitionOf(type)?.effect?.(payload, new Date()) ?? null

/** What its proposer says about it, or what it holds. */
export function actionDetail(type: string, payload: StoredPayload | null | undefined): string {
  const given = payload ?? {}
  const definition = definitionOf(type)
  if (definition?.detail) return definition.detail(given)
  return wordsOf(given.reason) ?? wordsOf(recordOf(given.actionPreview).summary) ?? ''
}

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
