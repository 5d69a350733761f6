// What an executor's way of ending says of the world outside. A "failed" invites the founder to try again and ends the
// watch over it, so once a write was tried only the other side's own no to that write is one.
import type { Services } from '../context.ts'
import { checked, Refusal } from '../refusal.ts'
import type { Dispatched, Settlement } from './executor.ts'

export const UNANSWERED: Settlement = {
  state: 'unconfirmed',
  summary:
    'The answer got lost, so it may or may not have happened. Look there, then say here what you found.',
}

export async function carryOut(
  given: Omit<Dispatched, 'tryWrite'> & { services: Services },
): Promise<Settlement> {
  const { services, action } = given
  let mayHaveHappened = false
  const tryWrite: Dispatched['tryWrite'] = async write => {
    try {
      const answer = await write()
      mayHaveHappened = true
      return answer
    } catch (cause) {
      mayHaveHappened ||= !(cause instanceof Refusal)
      throw cause
    }
  }
  try {
    const executor = services.executors.get(action.type)
    if (!executor || !('outside' in executor))
      throw new Refusal('PRECONDITION_FAILED', 'This server cannot carry out this kind of action any more.')
    const payload = checked(executor.definition.payload, JSON.parse(action.payload))
    return await executor.outside({ ...given, tryWrite }, payload)
  } catch (cause) {
    if (cause instanceof Refusal && !mayHaveHappened) return { state: 'failed', summary: cause.message }
    console.error(`[decisions] The answer to ${action.type} got lost:`, cause)
    return UNANSWERED
  }
}
