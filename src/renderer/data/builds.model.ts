/*
 * Turns Build records into the rows of a list and the detail of one Build. The detail starts from
 * the same row mapping as the list, then merges messages and events by time into one transcript
 * and maps the failure and the pending prompts. Messages and events take separate paths to the
 * same entry shape, so a screen can draw them in one run.
 */
import type {
  AttachmentDetail,
  BuildSessionRecord,
  BuildSessionSummary,
  MissionEvent,
  MissionMessage,
} from '@quorvane/api-server'
import { formatDateTime } from '../lib/dates.ts'
import {
  failure,
  inTimeOrder,
  messageAuthor,
  messageExtras,
  sentAt,
  type TurnFailure,
} from './conversation.model.ts'
import { mapRunPrompt, type RunPrompt } from './run-prompt.model.ts'
import { sameRow } from './same-row.ts'
import { isoTime } from './times.ts'
import { toolEntry } from './tool-call.ts'

export type BuildRow = BuildSessionSummary

/** Nothing goes on in it until the founder reopens it. */
export const hasEnded = ({ status }: { status: string }) => status === 'COMPLETED' || status === 'CANCELLED'

/** One entry of a Build's transcript: something said, or a tool call to unfold. */
export interface TranscriptEntry {
  id: string
  who: string | null
  ai: boolean
  at: string
  /**
   * Messages and notes carry their words here and leave `tool` null; other events start with null
   * and take their fields from `toolEntry`.
   */
  text: string | null
  tool: string | null
  meta: string | null
  body?: string | null
  /** Of a step whose texts are read when it is opened. */
  bodyOf?(step: MissionEvent): string | null
  attachments?: string[]
  attachmentDetails?: AttachmentDetail[]
  receipt?: MissionMessage['receipt']
}

export interface BuildDetail
  extends BuildRow,
    Pick<
      BuildSessionRecord,
      'objective' | 'runStatus' | 'waitsFor' | 'design' | 'diff' | 'queued' | 'activity'
    > {
  runFailure: (TurnFailure & { needsFolder?: boolean }) | null
  /**
   * Holds a key only for an option that is set: a record with just an effort of 'high' gives `{
   * effort: 'high' }`.
   */
  engineOptions: { model?: string; effort?: string }
  transcript: TranscriptEntry[]
  pendingPrompts: RunPrompt[]
}

/**
 * Copies field by field because `mapBuildDetail` passes a full record, whose other fields must not
 * slip into the row. `failure` is absent rather than empty when there is none.
 */
export const mapBuildRow = (row: BuildSessionSummary): BuildRow => ({
  id: row.id,
  title: row.title,
  workingDirectory: row.workingDirectory,
  engine: row.engine,
  status: row.status,
  ...(row.failure && { failure: row.failure }),
  updatedAt: isoTime(row.updatedAt),
  initiative: row.initiative,
})

const messageEntry = sameRow(
  (message: MissionMessage): TranscriptEntry => ({
    id: message.id,
    who: messageAuthor(message),
    ai: message.role !== 'User',
    at: formatDateTime(sentAt(message)),
    text: message.content,
    tool: null,
    meta: null,
    ...messageExtras(message),
  }),
)

/**
 * `root` is the Build's working directory. A closed event also gets `bodyOf`, which makes the body
 * from the step it is handed, with the same root, instead of from the event listed here.
 */
const eventEntry = sameRow((event: MissionEvent, root: string | null): TranscriptEntry => {
  const common = { id: event.id, ai: true, at: formatDateTime(event.createdAt) }
  return event.type === 'agent_note'
    ? { ...common, who: 'OPERATOR', text: event.title, tool: null, meta: null }
    : {
        ...common,
        who: null,
        text: null,
        ...toolEntry(event, root),
        ...(event.isClosed && { bodyOf: (step: MissionEvent) => toolEntry(step, root).body }),
      }
})

/** Working noise: a Build's activity shows it while it happens. */
const UNSPOKEN = new Set(['thinking', 'agent_spawn'])

/**
 * Messages are listed ahead of events, which is their order in the transcript where both carry the
 * same instant. Thinking and agent spawns are filtered out before the merge, and `waitsFor` is
 * left out when it is empty.
 */
export function mapBuildDetail(record: BuildSessionRecord): BuildDetail {
  const { model, effort } = record.engineOptions
  return {
    ...mapBuildRow(record),
    objective: record.objective,
    runStatus: record.runStatus,
    runFailure: record.runFailure && {
      ...failure(record.runFailure.message, record.runFailure.at),
      ...(record.runFailure.needsFolder && { needsFolder: true }),
    },
    ...(record.waitsFor?.length && { waitsFor: record.waitsFor }),
    engineOptions: { ...(model && { model }), ...(effort && { effort }) },
    transcript: inTimeOrder([
      ...record.messages.map(message => ({ at: sentAt(message), row: messageEntry(message) })),
      ...record.events
        .filter(event => !UNSPOKEN.has(event.type))
        .map(event => ({ at: event.createdAt, row: eventEntry(event, record.workingDirectory) })),
    ]),
    design: record.design,
    diff: record.diff,
    pendingPrompts: record.pendingPrompts.map(mapRunPrompt),
    queued: record.queued,
    activity: record.activity,
  }
}
