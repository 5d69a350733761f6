// What ended only because its device was closed, asleep or lost begins again once that is back.
import { type ConversationRow, conversationById, isClosed } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store, Touch } from '../store/store.ts'
import { DEVICE_GONE } from './run.ts'
import { COMMAND, hasWaitingWords, mayBegin, openRun, speak, startTurn } from './speak.ts'
import { touchConversation } from './touch-conversation.ts'
import { withWayOn } from './way-on.ts'

/** What begins such a turn. */
export const DEVICE_BACK = 'device is back'

/** Of all that rested, so many are at work at once: the others follow as these end. */
const AT_ONCE = 4

/** What the founder closed, ended or switched off meanwhile stays so. */
export function resumes(store: Store, conversation: ConversationRow): boolean {
  const room = roomOf(conversation.kind)
  if (isClosed(conversation) || room.isOff?.(store, conversation)) return false
  return room.resumes?.(store, conversation) ?? true
}

/** Its latest turn ended only because its device was gone, and begins again once that is back. */
export const waitsForDevice = (store: Store, conversationId: string): boolean =>
  store.get<{ isGone: 0 | 1 }>(
    `SELECT exit_reason IS '${DEVICE_GONE}' AND trigger_source IS NOT '${COMMAND}' AS isGone
     FROM runs WHERE conversation_id = ? ORDER BY rowid DESC LIMIT 1`,
    conversationId,
  )?.isGone === 1 && resumes(store, conversationById(store, conversationId))

/** It began again where its agent tool reaches nobody, and nothing was said to anybody: it rests on. */
export const restsOn = (store: Store, runId: string) =>
  !!store.get(
    `SELECT 1 FROM runs r WHERE id = ? AND trigger_source = '${DEVICE_BACK}'
       AND NOT EXISTS (SELECT 1 FROM messages WHERE run_id = r.id AND heard = 1)`,
    runId,
  )

/** Answers whether some are left for later. */
export function resumeTurns(store: Store, accountId: string, deviceId: string): boolean {
  // On another machine lies another folder, without what was changed so far.
  const failed = store.all<ConversationRow>(
    `SELECT c.* FROM runs r JOIN conversations c ON c.id = r.conversation_id
       JOIN workspaces w ON w.id = r.workspace_id
     WHERE r.exit_reason = '${DEVICE_GONE}' AND r.trigger_source IS NOT '${COMMAND}' AND w.owner_id = ? AND ifnull(r.device_id, ?) = ?
       AND NOT EXISTS (SELECT 1 FROM runs later WHERE later.conversation_id = c.id AND later.rowid > r.rowid)
     ORDER BY r.rowid`,
    accountId,
    deviceId,
    deviceId,
  )
  if (!failed.length) return false
  return store.write(touch => {
    let free = AT_ONCE - resumedAtWork(store, accountId)
    let isLeft = false
    for (const conversation of failed)
      if (!resumes(store, conversation)) resumeNoMore(store, touch, conversation)
      else if (free <= 0 || isAtAnother(store, conversation)) isLeft = true
      else {
        resume(store, touch, conversation)
        if (openRun(store, conversation.id)) free--
      }
    return isLeft
  })
}

/** Its agent works on something newer by now, as an observation does on its next check. */
const isAtAnother = (store: Store, { subject_id }: ConversationRow) =>
  store.get(
    `SELECT 1 FROM conversations c JOIN runs r ON r.conversation_id = c.id
     WHERE c.subject_id = ? AND r.status IN ('Queued', 'Running') AND r.trigger_source IS NOT '${DEVICE_BACK}'`,
    subject_id,
  ) !== undefined

/** One that asks the founder something keeps no other waiting. */
const resumedAtWork = (store: Store, accountId: string) =>
  store.get<{ count: number }>(
    `SELECT count(*) AS count FROM runs r JOIN workspaces w ON w.id = r.workspace_id
     WHERE w.owner_id = ? AND r.finished_at IS NULL AND r.status IN ('Queued', 'Running') AND r.trigger_source = ?`,
    accountId,
    DEVICE_BACK,
  )!.count

const RESUMES_NO_MORE = 'Quorvane wasn’t open on the machine that worked on this.'

/** What it was to go on with is settled or forgotten: should it be taken up after all, the founder's words begin it. */
export function resumeNoMore(store: Store, touch: Touch, conversation: ConversationRow) {
  const waited = store.run(
    'UPDATE runs SET exit_reason = NULL, error = ? WHERE conversation_id = ? AND exit_reason = ?',
    withWayOn(store, conversation, { error: RESUMES_NO_MORE }),
    conversation.id,
    DEVICE_GONE,
  )
  if (waited) touchConversation(store, touch, conversation)
}

const GO_ON = 'Quorvane is open again. Go on from where the work stands now.'
/** Agent tools take a question that broke off for one that the founder refused to answer. */
const ASK_AGAIN = 'What you had asked the founder could not be answered: ask it again if it is still open.'

/** The prompts `p` that a machine was closed over, until their agent has gone on from there or asks anew. */
export const ASKED_AGAIN = `runs r JOIN prompts p ON p.run_id = r.id
  WHERE r.exit_reason = '${DEVICE_GONE}' AND r.trigger_source IS NOT '${COMMAND}' AND p.answer IS NULL AND NOT EXISTS (
    SELECT 1 FROM runs later WHERE later.conversation_id = r.conversation_id AND later.rowid > r.rowid
      AND (later.finished_at IS NOT NULL OR EXISTS (SELECT 1 FROM prompts WHERE run_id = later.id)))`

/** Its agent is told again what it had not heard, and to go on from where it stood if it had begun. */
function resume(store: Store, touch: Touch, conversation: ConversationRow) {
  const isChanged = store.run(
    `UPDATE messages SET queued = 1 WHERE conversation_id = ? AND role = 'User' AND heard = 0 AND queued = 0`,
    conversation.id,
  )
  const { hadBegun, hadAsked } = store.get<{ hadBegun: 0 | 1; hadAsked: 0 | 1 }>(
    `SELECT EXISTS (SELECT 1 FROM messages WHERE run_id = r.id AND heard = 1) AS hadBegun,
       EXISTS (SELECT 1 FROM prompts WHERE run_id = r.id AND answer IS NULL) AS hadAsked
     FROM runs r WHERE conversation_id = ? ORDER BY rowid DESC LIMIT 1`,
    conversation.id,
  )!
  const content = hadAsked ? `${GO_ON} ${ASK_AGAIN}` : GO_ON
  // It may be held since its device was back before.
  const isSaid = store.get(
    'SELECT 1 FROM messages WHERE conversation_id = ? AND heard = 0 AND content = ?',
    conversation.id,
    content,
  )
  if ((hadBegun || !hasWaitingWords(store, conversation.id)) && !isSaid)
    speak(store, touch, conversation.id, { userId: null, content }, DEVICE_BACK)
  else if (mayBegin(store, conversation)) startTurn(store, touch, conversation, DEVICE_BACK)
  else if (isChanged) touchConversation(store, touch, conversation)
}
