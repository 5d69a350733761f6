import { type About, mention } from '../conversations/about.ts'
import { type ConversationRow, conversationById, isClosed, nameOf } from '../conversations/conversation.ts'
import type { Store, Touch } from '../store/store.ts'
import { shortened } from '../text.ts'
import { lastRun } from '../turns/current-run.ts'
import { lastReply } from '../turns/last-reply.ts'
import { DECISION } from '../turns/speak.ts'
import { awaitsReply, tellAgent } from '../turns/tell-agent.ts'
import { taskNames } from '../work/task-words.ts'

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
  tell(store, touch, build, end, error ?? lastReply(store, build.id))
}

/**
 * Lets it go on from what was accepted; unless it did so from the same result, nothing is left to be built, and it didn't
 * ask the founder for the verdict.
 */
export function tellAccepted(store: Store, touch: Touch, build: ConversationRow, left: { id: string }[]) {
  const isKnown = toldOf(store, build, [FINISHED, ACCEPTED]).includes(lastRun(store, build.id)?.id ?? null)
  if (isKnown && !left.length && !(build.initiative_id && awaitsReply(store, build.initiative_id))) return
  const text = (names: string[]) =>
    [
      names.length && `Approved meanwhile, and not built yet: ${names.join(', ')}`,
      !isKnown && lastReply(store, build.id),
    ]
      .filter(Boolean)
      .join('\n\n')
  const tasks = left.map(({ id }): About => ({ kind: 'task', id, name: taskNames(store)(id) }))
  tell(store, touch, build, ACCEPTED, text(tasks.map(mention)), text(tasks.map(({ name }) => name)))
}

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
  /** As the founder reads it. */
  description = text,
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
      trigger: says.toLowerCase(),
      event: {
        type,
        description: shortened(description, 4000),
        metadata: { runId: lastRun(store, build.id)?.id ?? null },
      },
    },
  )
}
