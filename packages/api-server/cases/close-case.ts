import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { isAtWork, startRun } from '../automations/start-run.ts'
import { Refusal } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { findCase } from './case.ts'
import { changeCase } from './change-case.ts'
import { letGoOfLooks, supportAgentsOf, wakeSupport } from './wake-support.ts'

const inCase = inWorkspace.input(z.object({ caseId: idOf('cases') }))

/** Closes it here alone; the support source hears nothing of it. */
export const resolveCase = inCase.mutation(({ ctx: { store, workspace }, input }): void =>
  store.write(touch => {
    const row = findCase(store, workspace.id, input.caseId)
    if (row.state === 'resolved') return
    changeCase(store, touch, row, { state: 'resolved', outcome: 'founder_closed' })
  }),
)

/** The support agent looks into the case now, or as soon as it is done with another one. */
export const investigateCase = inCase
  .input(z.object({ requestId }))
  .mutation(({ ctx: { store, workspace }, input }): void =>
    store.write(touch =>
      once(store, workspace.id, 'investigateCase', input, () => {
        const row = findCase(store, workspace.id, input.caseId)
        const caseId = row.id
        const [agent] = supportAgentsOf(store, workspace.id)
        if (!agent) throw new Refusal('PRECONDITION_FAILED', 'This company has no support agent.')
        if (!isAtWork(store, agent.id, caseId)) {
          // It would look into the same words once more.
          letGoOfLooks(store, row)
          startRun(store, touch, agent, 'founder', { caseId })
        } else if (agent.enabled)
          wakeSupport(store, workspace.id, { caseId, type: 'investigate', ref: randomUUID() })
        else
          throw new Refusal(
            'CONFLICT',
            'The support agent is at another case, and it is switched off, so it takes no further one by itself.',
          )
        touch({ workspaceId: workspace.id, entity: 'case', id: caseId })
      }),
    ),
  )
