import type { ReportedEntry } from '@quorvane/api-server'
import type { ApiClient } from '../api-client.ts'
import { persist, sentence } from '../retries.ts'
import type { TurnServer } from './take-turn.ts'
import type { ReadFile } from './words.ts'

/** A turn's calls of the API server, each repeated until it is answered or the signal ends it. */
export function turnServer(
  client: ApiClient,
  executionId: string,
  readFile: ReadFile,
  signal: AbortSignal,
): TurnServer {
  async function report(entries: ReportedEntry[]): Promise<{ ended: boolean } | null> {
    try {
      return await persist(() => client.reportRunnerTurn.mutate({ executionId, entries }), signal)
    } catch (error) {
      // One entry that the server can't take must not cost the others.
      if (entries.length > 1) {
        let last: { ended: boolean } | null = null
        for (const entry of entries) last = await report([entry])
        return last
      }
      console.warn(`The server took no ${entries[0]?.kind} of a turn: ${sentence(error)}`)
      return null
    }
  }
  return {
    report,
    messages: () => persist(() => client.takeRunnerMessages.mutate({ executionId }), signal),
    async callTool(call) {
      const answered = await persist(() => client.callRunnerTool.mutate({ executionId, ...call }), signal)
      if (!answered) throw new Error('Quorvane is closing.')
      return answered.answer
    },
    readFile,
  }
}
