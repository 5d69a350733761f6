// A company with clocks whose agent tool is signed out, or out of its limit, for an hour or for weeks.
import { expect, it } from 'vitest'
import { receiveCase } from '../cases/receive-case.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'
import { beginDueRuns } from './begin-due-runs.ts'

const HOUR = 3_600_000

it.each([
  ['an hour', 1],
  ['three days', 72],
  ['two weeks', 14 * 24],
])('goes on by itself once its agent tool is back after %s, and did nothing twice', async (_, hours) => {
  let time = Date.parse('2026-03-02T06:59:00Z')
  const at = await founderAtWork({ now: () => new Date(time), clocks: false })
  const { founder, services, workspace, workspaceSlug } = at
  const { store } = services
  await founder.finishWorkspaceSetup({ workspaceSlug, profile: 'Berths.', workingDirectories: [] })
  const customers = ['Ida', 'Bo', 'Cai']
  for (const customerRef of customers)
    store.write(touch =>
      receiveCase(store, touch, workspace.id, {
        title: customerRef,
        customerRef,
        topic: 'x',
        messages: [{ author: 'customer', content: 'It broke.', at: new Date(time).toISOString() }],
      }),
    )
  /** A quarter of an hour passes, and the tool takes what is begun, or refuses. */
  async function pass(isAway: boolean) {
    time += HOUR / 4
    beginDueRuns(store)
    for (const { id } of store.all<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL')) {
      await founder.claimRunnerWork({ executionId: id, deviceId: 'sample' })
      const away = { kind: 'failed', message: 'Claude Code is signed out.', reason: 'tool-away' } as const
      await founder.answerRunnerWork({ executionId: id, outcome: isAway ? away : { kind: 'completed' } })
    }
  }
  const troubles = async () => (await founder.listTroubles({ workspaceSlug })).map(({ id }) => id)
  const count = (status: string) =>
    store.all(
      `SELECT c.title, i.case_id FROM runs r JOIN conversations c ON c.id = r.conversation_id
       LEFT JOIN investigations i ON i.id = c.id WHERE r.status = ?`,
      status,
    )

  for (let quarter = 0; quarter < hours * 4; quarter++) await pass(true)
  expect(await troubles()).toContain('resting-agents')
  const { items } = await founder.listNotifications({ workspaceId: workspace.id })
  expect(items.filter(({ kind }) => kind === 'run_failed')).toHaveLength(1)
  // The first try of each agent and its latest.
  expect(count('Failed').length).toBeLessThanOrEqual(6)

  for (let quarter = 0; quarter < 12; quarter++) await pass(false)
  expect(await troubles()).toEqual([])
  const done = count('Completed') as { title: string; case_id: string | null }[]
  expect(done.filter(({ title }) => title === 'Brief')).toHaveLength(1)
  expect(new Set(done.flatMap(one => one.case_id ?? [])).size).toBe(customers.length)
  expect(done.filter(({ title }) => title === 'Support')).toHaveLength(customers.length)
  await at.close()
})

it('keeps each look at a case that the founder asked for while the tool was away', async () => {
  const at = await founderAtWork({ clocks: false })
  const { founder, services, workspace, workspaceSlug } = at
  const { store } = services
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const { id } = automations.find(({ config }) => config.name === 'Support')!
  const looks: string[] = []
  for (const customerRef of ['Ida', 'Bo', 'Cai']) {
    const messages = [{ author: 'customer' as const, content: 'It broke.', at: new Date().toISOString() }]
    const said = { title: customerRef, customerRef, topic: 'x', messages }
    store.write(touch => receiveCase(store, touch, workspace.id, said))
    const { id: caseId } = store.get<{ id: string }>('SELECT id FROM cases ORDER BY rowid DESC LIMIT 1')!
    const { runId } = await founder.runAutomation({ workspaceSlug, id, caseId })
    looks.push(runId)
    await founder.claimRunnerWork({ executionId: runId, deviceId: 'sample' })
    const outcome = { kind: 'failed', message: 'Claude Code is signed out.', reason: 'tool-away' } as const
    await founder.answerRunnerWork({ executionId: runId, outcome })
  }
  expect(store.all('SELECT id FROM runs ORDER BY rowid')).toEqual(looks.map(id => ({ id })))
  await at.close()
})
