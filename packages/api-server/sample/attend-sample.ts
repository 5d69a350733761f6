// The sample shows work under way, whose questions wait for the founder. Its device has to be there whenever the server
// runs, or that work would be given up a minute later.
import { randomUUID } from 'node:crypto'
import type { Account } from '../auth/sessions.ts'
import type { Services } from '../context.ts'
import type { RunnerSignal } from '../runner/records.ts'
import { connectSampleDevice } from './sample-agent.ts'
import { type Founder, founderOf, SAMPLE_FOUNDER } from './sample-founder.ts'

export async function attendSample(services: Services) {
  const { store } = services
  const account = store.get<Account>('SELECT * FROM accounts WHERE email = ?', SAMPLE_FOUNDER)
  if (!account) return
  const inHand = store.all<{ id: string }>(
    `SELECT id FROM runs WHERE finished_at IS NULL AND device_id = 'sample'
     UNION SELECT id FROM design_jobs WHERE status = 'running' AND device_id = 'sample'`,
  )
  const founder = founderOf(services, account)
  const asks = (runId: string) =>
    store.get('SELECT 1 FROM prompts WHERE run_id = ? AND answered_at IS NULL', runId) !== undefined
  await connectSampleDevice(
    founder,
    inHand.map(work => work.id),
    async signal => {
      const { executionId } = signal
      const said = signal.kind === 'prompt-answer' && signal.messageId
      if (said)
        await founder.reportRunnerTurn({ executionId, entries: [{ kind: 'unheard', messageIds: [said] }] })
      if (signal.kind !== 'prompt-answer' || !asks(executionId)) await handOver(founder, signal)
    },
  )
}

const GOES_ON = 'Thank you. This is a sample: write a message, and your own agent goes on from here.'

/** Whatever the founder says goes on with an agent of their own. */
async function handOver(founder: Founder, { executionId, ...signal }: RunnerSignal) {
  if (signal.kind === 'prompt-answer' && !signal.messageId) {
    const entry = { kind: 'message' as const, id: randomUUID(), content: GOES_ON }
    await founder.reportRunnerTurn({ executionId, entries: [entry] })
  }
  await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
}
