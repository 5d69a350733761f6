import { emptySalesLead } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { receiveCase } from '../cases/receive-case.ts'
import { writeSalesRecord } from '../sales/sales-record.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
let sessionId: string
const now = new Date('2026-03-10T12:00:00Z')
beforeAll(async () => {
  at = await founderAtWork({ now: () => now })
  sessionId = (await at.founder.startMission({ workspaceSlug: at.workspaceSlug, objective: 'Sell' }))
    .sessionId
})
afterAll(() => at.close())

interface Leads {
  total: number
  due: number
  leads: { id: string; revision: number }[]
  goOnAfter?: string
}

const read = async (tool: string, input: Record<string, unknown>) =>
  (await at.agent.reports(sessionId, calls(tool, input)))[0]
const readLeads = async (input: Record<string, unknown>) => (await read('read_sales', input)) as Leads

it('tells an agent of every lead that is due, also while it settles them', async () => {
  const { store } = at.services
  const known = (await at.founder.listSalesRecords({ workspaceSlug: at.workspaceSlug })).leads.length
  store.write(touch => {
    for (let number = 0; number < 450; number++)
      writeSalesRecord(
        store,
        touch,
        { id: `lead-${number}`, workspace_id: at.workspace.id, kind: 'lead' },
        {
          ...emptySalesLead(now.toISOString()),
          title: `Marina ${number}`,
          nextStep: `Call pier ${number}`,
          dueDate: number % 2 ? '2026-03-09' : '2026-04-01',
        },
      )
  })
  expect(await readLeads({})).toMatchObject({ total: known + 450, due: 225 })
  expect(await readLeads({ search: 'MARINA 44' })).toMatchObject({ total: 11 })
  expect(await readLeads({ search: 'marina 449' })).toMatchObject({ leads: [{ nextStep: 'Call pier 449' }] })
  const told = new Set<string>()
  for (let after: string | undefined; ; ) {
    const part = await readLeads({ onlyDue: true, ...(after && { after }) })
    for (const { id, revision } of part.leads) {
      told.add(id)
      await at.founder.moveSalesLead({
        workspaceSlug: at.workspaceSlug,
        recordId: id,
        expectedRevision: revision,
        event: { type: 'move', stageId: 'contacted' },
      })
    }
    if (!part.goOnAfter) break
    after = part.goOnAfter
  }
  expect(told.size).toBe(225)
  expect(await readLeads({ onlyDue: true })).toMatchObject({ total: 0 })
})

it('says that there are more cases than it tells, and goes on with them', async () => {
  const { store } = at.services
  store.write(touch => {
    for (let number = 0; number < 120; number++)
      receiveCase(store, touch, at.workspace.id, {
        title: `Case ${number}`,
        customerRef: 'Ida',
        topic: 'Berths',
        messages: [{ author: 'customer', content: 'Help', at: now.toISOString() }],
      })
  })
  const first = (await read('read_cases', {})) as {
    total: number
    part: { caseId: string }[]
    goOnAfter: string
  }
  expect(first.part.length).toBeLessThan(first.total)
  const rest = (await read('read_cases', { after: first.goOnAfter })) as typeof first
  expect(new Set([...first.part, ...rest.part].map(({ caseId }) => caseId)).size).toBe(first.total)
})
