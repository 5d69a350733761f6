// What ended only because its device was closed, asleep or lost begins again once that is back.
import type { ConversationRow } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store, Touch } from '../store/store.ts'
import { DEVICE_GONE } from './run.ts'
import { COMMAND, mayBegin, speak, startTurn } from './speak.ts'
import { touchConversation } from './touch-conversation.ts'

/** What begins such a turn. */
export const DEVICE_BACK = 'device is back'

export function resumeTurns(store: Store, accountId: string, deviceId: string) {
  // On another machine lies another folder, without what was changed so far.
  const failed = store.all<ConversationRow>(
    `SELECT c.* FROM runs r JOIN conversations c ON c.id = r.conversation_id
       JOIN workspaces w ON w.id = r.workspace_id
     WHERE r.exit_reason = '${DEVICE_GONE}' AND r.trigger_source IS NOT '${COMMAND}' AND w.owner_id = ? AND ifnull(r.device_id, ?) = ?
       AND NOT EXISTS (SELECT 1 FROM runs later WHERE later.conversation_id = c.id AND later.rowid > r.rowid)`,
    accountId,
    deviceId,
    deviceId,
  )
  const resumed = failed.filter(one => roomOf(one.kind).resumes?.(store, one))
  if (!resumed.length) return
  store.write(touch => {
    for (const conversation of resumed) resume(store, touch, conversation)
  })
}

const RESUMES_NO_MORE = 'Quorvane wasn’t open on the machine that worked on this. Send a message to go on.'

/** What it was to go on with is settled or forgotten: should it be taken up after all, the founder's words begin it. */
export function resumeNoMore(store: Store, touch: Touch, conversation: ConversationRow) {
  if (!roomOf(conversation.kind).resumes) return
  const waited = store.run(
    'UPDATE runs SET exit_reason = NULL, error = ? WHERE conversation_id = ? AND exit_reason = ?',
    RESUMES_NO_MORE,
    conversation.id,
    DEVICE_GONE,
  )
  if (waited) touchConversation(store, touch, conversation)
}

/** Its agent is told again what it had not heard, and to go on from where it stood if it had begun. */
function resume(store: Store, touch: Touch, conversation: ConversationRow) {
  const unheard = store.run(
    `UPDATE messages SET queued = 1 WHERE conversation_id = ? AND role = 'User' AND heard = 0`,
    conversation.id,
  )
  const content = 'Quorvane is open again. Go on from where the work stands now.'
  const hadBegun = store.get(
    `SELECT 1 FROM messages WHERE heard = 1
       AND run_id = (SELECT id FROM runs WHERE conversation_id = ? ORDER BY rowid DESC LIMIT 1)`,
    conversation.id,
  )
  // It may be held since its device was back before.
  const isSaid = store.get(
    'SELECT 1 FROM messages WHERE conversation_id = ? AND heard = 0 AND content = ?',
    conversation.id,
    content,
  )
  if ((hadBegun || !unheard) && !isSaid)
    speak(store, touch, conversation.id, { userId: null, content }, DEVICE_BACK)
  else if (mayBegin(store, conversation)) startTurn(store, touch, conversation, DEVICE_BACK)
  else touchConversation(store, touch, conversation)
}
