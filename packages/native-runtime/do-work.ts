// Does what the API server asks of this device, one piece of work at a time.
import type { ClaimedWork, RunnerWork } from '@quorvane/api-server'
import { persist } from './retries.ts'
import type { Outcome, WorkContext } from './work-context.ts'
import { ANSWERS, type Answer, type Perform, WORKS } from './works.ts'

/** None when another device was faster or the founder changed their mind: then there is nothing to answer. */
export async function doWork(work: RunnerWork, context: WorkContext): Promise<Outcome | null> {
  if (work.kind !== 'offer') {
    const answer = ANSWERS[work.kind] as Answer
    return { kind: 'completed', result: await answer(work, context) }
  }
  const { executionId } = work
  const { client, options, signal } = context
  const claim = () => client.claimRunnerWork.mutate({ executionId, deviceId: options.deviceId })
  const claimed = await persist(claim, signal, () => null)
  if (!claimed) return null
  const kind = work.work as keyof ClaimedWork
  return (WORKS[kind] as Perform)(claimed[kind], work, context)
}
