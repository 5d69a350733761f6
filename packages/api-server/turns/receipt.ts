// What a turn was given to read, as the founder can look it up under the agent's reply.
import { z } from 'zod'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import type { TurnReceipt, TurnSource } from './records.ts'
import type { RunRow } from './run.ts'

export const getTurnReceipt = signedIn.input(z.object({ runId: idOf('runs') })).query(
  ({ ctx: { store, account }, input }): TurnReceipt => ({
    entries: sourcesOf(owned<RunRow>(store, account.id, 'runs', input.runId)),
  }),
)

export const sourcesOf = (run: Pick<RunRow, 'receipt'>) => JSON.parse(run.receipt) as TurnSource[]

/** Sources that were recorded before are replaced, so a report may be repeated. */
export function addSources(store: Store, runId: string, sources: TurnSource[]) {
  const run = store.get<RunRow>('SELECT * FROM runs WHERE id = ?', runId)!
  const isNew = (known: TurnSource) => !sources.some(one => one.kind === known.kind && one.ref === known.ref)
  const receipt = JSON.stringify([...sourcesOf(run).filter(isNew), ...sources])
  store.run('UPDATE runs SET receipt = ? WHERE id = ?', receipt, runId)
}

/** What a turn was given without reading it: its instructions and its tools. */
const UNREAD = `('code_prompt', 'tool_catalog')`

/** How many sources each of these turns read, once it was finished, by the message that ended it. */
export function receiptsOf(store: Store, runIds: (string | null)[]) {
  const receipts = store.all<{ runId: string; entryCount: number; messageId: string | null }>(
    `SELECT r.id AS runId, count(*) AS entryCount,
       (SELECT m.id FROM messages m WHERE m.run_id = r.id AND m.role = 'Agent' ORDER BY m.rowid DESC LIMIT 1)
         AS messageId
     FROM runs r JOIN json_each(r.receipt) source ON source.value ->> '$.kind' NOT IN ${UNREAD}
     WHERE r.id IN (SELECT value FROM json_each(?)) AND r.finished_at IS NOT NULL GROUP BY r.id`,
    JSON.stringify(runIds),
  )
  return new Map(receipts.map(({ messageId, ...receipt }) => [messageId, receipt]))
}
