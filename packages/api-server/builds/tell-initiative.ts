import { type About, mention } from '../conversations/about.ts'
import { type ConversationRow, conversationById, isClosed, nameOf } from '../conversations/conversation.ts'
import type { Store, Touch } from '../store/store.ts'
import { shortened } from '../text.ts'
import { lastRun } from '../turns/current-run.ts'
import { lastReply } from '../turns/last-reply.ts'
import { DECISION } from '../turns/speak.ts'
import { awaitsReply, tellAgent } from '../turns/tell-agent.ts'
import { taskNames } from '../work/task-words.ts'
import { IS_OPEN, LATEST_STATUS } from './build-status.ts'
import { BUILDS } from './own-record.ts'

const FINISHED = { type: 'build_finished', says: 'Build finished' }
const FAILED = { type: 'error', says: 'Build failed' }
const ACCEPTED = { type: DECISION, says: 'Build accepted' }
type End = typeof FINISHED

/**
 * Lets the initiative go on from a Build's first result, and from its first failure before that; what the founder has
 * mended later is theirs until they accept it.
 */
export function tellInitiative(store: Store, touch: Touch, build: ConversationRow, error: string | null) {
  const end = error === null ? FINISHED : FAILED
  if (toldOf(store, build, [FINISHED, end]).length) return
  tell(store, touch, build, end, error ?? (resultOf(store, build.id) || lastReply(store, build.id)))
}

/**
 * Its last words, and those of turns that ended with a plan change to be decided: they said what was delivered. Of all
 * that is too long, the earliest is left out.
 */
const resultOf = (store: Store, buildId: string) =>
  store
    .all<{ content: string }>(
      `SELECT content FROM messages m WHERE conversation_id = ? AND role = 'Agent'
         AND rowid = (SELECT max(rowid) FROM messages WHERE run_id = m.run_id AND role = 'Agent')
         AND run_id IN (SELECT id FROM runs WHERE conversation_id = ?
           AND (id = ? OR (status = 'AwaitingInput' AND NOT waits_for_reply)))
       ORDER BY rowid DESC`,
      buildId,
      buildId,
      lastRun(store, buildId)?.id ?? null,
    )
    .map(({ content }) => content)
    .join('\n\nEarlier: ')

/**
 * Lets it go on from what was accepted; unless it did so from the same result, nothing is left to be built, and it doesn't
 * wait for the verdict.
 */
export function tellAccepted(
  store: Store,
  touch: Touch,
  build: ConversationRow,
  left: { id: string }[],
  /** Its agent had left the verdict to the founder. */
  wasOpen: boolean,
) {
  const isTold = (...ends: End[]) => toldOf(store, build, ends).includes(lastRun(store, build.id)?.id ?? null)
  const isKnown = isTold(FINISHED, ACCEPTED)
  const asked = build.initiative_id && awaitsReply(store, build.initiative_id)
  const isNews = !isKnown || left.length > 0 || !!asked
  if (!isNews && (!wasOpen || isTold(ACCEPTED))) return
  const end = lastRun(store, build.id)?.status
  const isCut = !end || end === 'Stopped' || end === 'Failed'
  const text = (names: string[]) =>
    [
      // The founder may only have put it away.
      isCut && 'Its agent had not finished.',
      names.length && `Approved meanwhile, and not built yet: ${names.join(', ')}`,
      !isKnown && lastReply(store, build.id),
    ]
      .filter(Boolean)
      .join('\n\n')
  const tasks = left.map(({ id }): About => ({ kind: 'task', id, name: taskNames(store)(id) }))
  tell(store, touch, build, ACCEPTED, text(tasks.map(mention)), {
    description: text(tasks.map(({ name }) => name)),
    goesOn: isNews || !isUnderWay(store, build.initiative_id),
  })
}

/**
 * Another Build at work, or the founder's answer to what should come next, brings the initiative's next turn. One that they
 * have yet to look at or to answer may wait until next week, and so may one that mends what it had delivered.
 */
export const isUnderWay = (store: Store, initiativeId: string | null) =>
  !!store.get(
    `SELECT 1 FROM actions WHERE mission_id = ? AND status = 'Pending' AND type IN ('start_build', 'change_initiative_plan')
     UNION ALL SELECT 1 FROM ${BUILDS} WHERE b.initiative_id = ? AND ${IS_OPEN}
       AND ${LATEST_STATUS} IN ('Queued', 'Running') AND NOT EXISTS (SELECT 1 FROM conversation_events
         WHERE conversation_id = b.initiative_id AND resource_id = b.id AND type = '${FINISHED.type}')`,
    initiativeId,
    initiativeId,
  )

/** It hasn't heard yet what was accepted, and nothing is left that would let it go on from there. */
export const owesTurn = (store: Store, initiativeId: string) =>
  !!store.get(
    `SELECT 1 FROM messages m JOIN conversation_events e USING (id)
     WHERE m.conversation_id = ? AND heard = 0 AND type = ? AND resource_type = 'build'`,
    initiativeId,
    ACCEPTED.type,
  ) && !isUnderWay(store, initiativeId)

/** The turns whose ends the initiative was told of. */
const toldOf = (store: Store, { id, initiative_id }: ConversationRow, ends: End[]) =>
  store
    .all<{ runId: string | null }>(
      `SELECT metadata ->> 'runId' AS runId FROM conversation_events WHERE conversation_id = ?
         AND resource_id = ? AND type IN (SELECT value FROM json_each(?))`,
      initiative_id,
      id,
      JSON.stringify(ends.map(({ type }) => type)),
    )
    .map(({ runId }) => runId)

function tell(
  store: Store,
  touch: Touch,
  build: ConversationRow,
  { type, says }: End,
  text = '',
  /** The description is as the founder reads it. */
  { description = text, goesOn = true } = {},
) {
  const initiative = build.initiative_id && conversationById(store, build.initiative_id)
  if (!initiative || isClosed(initiative)) return
  tellAgent(
    store,
    touch,
    initiative.id,
    {
      what: says,
      about: { kind: 'Build', id: build.id, name: nameOf(build) },
      text: shortened(text, 4000),
    },
    {
      goesOn,
      trigger: says.toLowerCase(),
      event: {
        type,
        description: shortened(description, 4000),
        metadata: { runId: lastRun(store, build.id)?.id ?? null },
      },
    },
  )
}
