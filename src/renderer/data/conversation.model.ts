// What initiatives, discussions and builds share: who said something, when, and why a turn failed.
import type { CurrentRun, MissionMessage, RunStatus } from '@quorvane/api-server'
import { isoTime } from './times.ts'

export const FAILED_TURN = 'The turn stopped before finishing.'

export type Author = 'SYSTEM' | 'FOUNDER' | 'OPERATOR'

/** A founder's message until the server has it; it exists in the cache alone. */
export type ShownMessage = MissionMessage & { pending?: true }

/** An agent's reply stands where it ended; everything else where it began. */
export const sentAt = (message: MissionMessage) =>
  message.role === 'User' ? message.createdAt : message.updatedAt

export function messageAuthor({ role, userId }: Pick<MissionMessage, 'role' | 'userId'>): Author {
  if (role !== 'User') return 'OPERATOR'
  return userId === null ? 'SYSTEM' : 'FOUNDER'
}

/** A turn that has begun can be stopped, and what is said steers it, also while it waits for an answer. */
export const isUnderWay = (run: { runStatus: RunStatus | null; pendingPrompts: readonly unknown[] }) =>
  run.runStatus === 'Running' || (run.runStatus === 'AwaitingInput' && run.pendingPrompts.length > 0)

export interface TurnFailure {
  message: string
  at: string | null
}

export const failure = (message: string | null, at: string | null): TurnFailure => ({
  message: message?.trim() || FAILED_TURN,
  at: at && isoTime(at),
})

export const turnFailure = (run: CurrentRun | null): TurnFailure | null =>
  run?.status === 'Failed' ? failure(run.errorMessage, run.finishedAt) : null

/** The parts of a message that a row carries only when there is something to show. */
export const messageExtras = ({ mediaIds, attachmentDetails, receipt }: MissionMessage) => ({
  ...(mediaIds.length > 0 && { attachments: mediaIds }),
  ...(attachmentDetails.length > 0 && { attachmentDetails }),
  ...(receipt && { receipt }),
})

/** Sorts by instant, keeping the given order where two are equal. */
export const inTimeOrder = <Row>(entries: { at: string; row: Row }[]): Row[] =>
  entries
    .map(({ at, row }) => ({ instant: Date.parse(at), row }))
    .sort((a, b) => a.instant - b.instant)
    .map(entry => entry.row)
