import { runsOf } from '../automations/run-record.ts'
import type { Context } from '../context.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { openPromptsOf } from '../decisions/prompts.ts'
import { hindrance } from '../runner/hindrance.ts'
import type { Store } from '../store/store.ts'
import type { SalesTalk } from './records.ts'

export const findTalk = (store: Store, recordId: string) =>
  store.get<ConversationRow>('SELECT * FROM conversations WHERE subject_id = ?', recordId)

type Reader = Pick<Context, 'store' | 'runners'> & { account: { id: string } }

export function talkAbout({ store, runners, account }: Reader, recordId: string): SalesTalk {
  const talk = findTalk(store, recordId)
  if (!talk) return { runs: [], selection: null, prompts: [] }
  const { engine, model, effort } = talk
  return {
    runs: runsOf(store, talk, !hindrance(runners.deviceOf(account.id, talk))).map(
      ({ id, status, errorMessage, transcript: { messages, activity } }) => ({
        id,
        status,
        messages,
        activity,
        error: errorMessage,
      }),
    ),
    selection: { engine, model, effort },
    prompts: openPromptsOf(store, talk.id),
  }
}
