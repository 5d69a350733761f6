import { DAY_MS, oneLine } from '@quorvane/operating-contracts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { cut } from '../text.ts'

const MOST = 3
const DAYS_BACK = 14
const LONGEST = 1200

interface Changed {
  offered: string
  sent: string
}

/**
 * The latest answers that the founder sent otherwise than the support agent had offered them. An offer is over once the
 * customer writes more, or something was done in the case.
 */
export function changedAnswers(store: Store, workspaceId: string): Changed[] {
  const answers = store.all<Changed>(
    `SELECT offer.body AS offered, sent.body AS sent FROM case_events sent
       JOIN actions a ON a.case_id = sent.case_id AND a.status = 'Executed'
         AND a.payload ->> '$.toolInput.draftEventId' = sent.id
       JOIN case_events offer ON offer.kind = 'suggestion' AND offer.metadata ->> '$.runId' IS NOT NULL
         AND offer.rowid = (SELECT max(rowid) FROM case_events WHERE case_id = sent.case_id AND rowid < sent.rowid
           AND kind IN ('suggestion', 'action_receipt'))
     WHERE sent.workspace_id = ? AND sent.created_at > ? AND sent.metadata ->> '$.kind' = 'send_reply'
       AND NOT EXISTS (SELECT 1 FROM case_messages later JOIN case_messages asked ON asked.id = offer.metadata ->> '$.answers'
         WHERE later.case_id = sent.case_id AND later.author = 'customer' AND later.rowid > asked.rowid
         AND later.written_at < sent.created_at)
     ORDER BY sent.rowid DESC`,
    workspaceId,
    fromNow(store, -DAYS_BACK * DAY_MS),
  )
  return answers
    .filter(({ offered, sent }) => oneLine(offered) !== oneLine(sent))
    .slice(0, MOST)
    .map(({ offered, sent }) => ({ offered: ends(offered), sent: ends(sent) }))
}

/** Greeting and signature are what founders change first. */
const ends = (text: string) =>
  text.length > LONGEST ? `${cut(text, LONGEST / 2)}\n[…]\n${text.slice(-LONGEST / 2)}` : text
