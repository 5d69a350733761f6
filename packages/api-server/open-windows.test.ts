// Generated from the router and the list of host tools, so that each is covered from the day it exists. A window stands
// open on every read while the founder, agents and the clocks do all that they can: what changes an answer must tell it,
// by the log of changes and the renderer's table of stale reads.
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, expect, it } from 'vitest'
import { startClocks } from './clocks.ts'
import type { Services } from './context.ts'
import { ROOMS } from './rooms.ts'
import { createSample } from './sample/create-sample.ts'
import { sampleClock } from './sample/sample-clock.ts'
import { SAMPLE_FOUNDER } from './sample/sample-founder.ts'
import { exampleInput, shortestInput } from './testing/example-input.ts'
import { type Caller, caller, fillWorkspace } from './testing/fill-workspace.ts'
import { OpenWindow } from './testing/open-window/open-window.ts'
import { choicesOf } from './testing/own-input.ts'
import { startCompanies } from './testing/requests/company.ts'
import { MUTATIONS, PREPARED } from './testing/requests/prepared.ts'
import { startTestServer } from './testing/test-server.ts'

const MINUTE = 60_000
const patience = { timeout: 10 * MINUTE }

let end: () => Promise<void>
afterEach(() => end())

const mayFail = (work: Promise<unknown>) => work.catch(() => {})

function expectAllTold({ missed, told }: OpenWindow, atLeast: number) {
  expect(Object.fromEntries(missed)).toEqual({})
  expect(told.size).toBeGreaterThan(atLeast)
}

async function openCompanies() {
  const companies = await startCompanies()
  const { services, founder } = companies
  const window = new OpenWindow(services, founder)
  end = async () => {
    window.close()
    await companies.close()
  }
  const own = await fillWorkspace(services, founder, 'words')
  return { ...companies, window, own, others: othersAround(services, founder, window) }
}

/** What goes on at a company whoever else does something. */
function othersAround(services: Services, founder: Caller, window: OpenWindow) {
  const { store } = services
  return {
    async agentsFinish(workspaceId: string) {
      const runs = store.all<{ id: string }>(
        'SELECT id FROM runs WHERE workspace_id = ? AND finished_at IS NULL LIMIT 12',
        workspaceId,
      )
      for (const { id: executionId } of runs) {
        await mayFail(founder.claimRunnerWork({ executionId, deviceId: 'sample' }))
        const words = { kind: 'message' as const, id: `words ${executionId}`, content: 'It is done.' }
        await mayFail(founder.reportRunnerTurn({ executionId, entries: [words] }))
        await mayFail(founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } }))
      }
    },
    async founderDecides(workspaceId: string) {
      const actions = store.all<{ actionId: string; expectedActionHash: string }>(
        `SELECT id AS actionId, action_hash AS expectedActionHash FROM actions
         WHERE workspace_id = ? AND status = 'Pending' LIMIT 12`,
        workspaceId,
      )
      for (const [turn, action] of actions.entries())
        await mayFail(founder.decideAction({ ...action, decision: turn % 3 === 2 ? 'reject' : 'approve' }))
    },
    /** Each looks at once when it is started; what it brings later is seen at the next look. */
    async clocksTurn(after: string, waitMs = 60) {
      const stop = startClocks(services)
      await pause(waitMs)
      await window.look(`the clocks, ${after}`)
      stop()
    },
  }
}

it('tells an open window of all that happens while a company comes to be', patience, async () => {
  const clock = sampleClock()
  let window: OpenWindow | undefined
  const server = await startTestServer({
    now: () => clock.now(),
    runnerGraceMs: MINUTE,
    async prepare(services) {
      window = new OpenWindow(services, caller(services, SAMPLE_FOUNDER))
      await createSample(services, clock).finally(() => window!.close())
    },
  })
  end = () => server.close()
  const { missed } = window!
  // The sample's clock jumps over weeks, and with it what a month's ads may cost.
  for (const key of missed.keys()) if (/^(listAds|getAdCeiling) /.test(key)) missed.delete(key)
  expectAllTold(window!, 100)
})

it('tells it of everything that a founder can do', patience, async () => {
  const { services, founder, window, own, found, others } = await openCompanies()
  const ask = (name: string, input: unknown) =>
    (founder[name as keyof Caller] as unknown as (input: unknown) => Promise<unknown>)(input)
  // Examples would leave the zone as it is, and delete what the window shows.
  await founder.updateAccountTimezone({ timezone: 'Pacific/Auckland' })
  await founder.deleteWorkspace((await found()).own)
  for (const [name, { _def }] of MUTATIONS) {
    const prepare = PREPARED[name as keyof typeof PREPARED]
    if (prepare) {
      const company = await found()
      const input = await prepare(company)
      await window.look('what it needs')
      // To look at a thread may already settle what was to be asked.
      await mayFail(ask(name, input))
      await others.agentsFinish(company.place.workspaceId)
      await others.founderDecides(company.place.workspaceId)
      await others.clocksTurn(`after ${name}`)
      continue
    }
    for (const [turn, choose] of choicesOf(services.store, _def.inputs, own).slice(0, 12).entries())
      for (const input of [shortestInput(_def.inputs, choose), exampleInput(_def.inputs, choose)])
        await mayFail(ask(name, { ...input, requestId: `${name} ${turn}` }))
  }
  expectAllTold(window, 200)
})

it('tells it of every tool that agents use, and of what the clocks bring', patience, async () => {
  const { services, founder, window, own, found, others } = await openCompanies()
  await others.founderDecides(own.workspaceId)
  for (const { kind, tools } of ROOMS)
    for (const { name, input: schema, readOnly } of tools) {
      if (readOnly) continue
      const runs = services.store.all<{ id: string }>(
        `SELECT r.id FROM runs r JOIN conversations c ON c.id = r.conversation_id
         WHERE c.workspace_id = ? AND c.kind = ? AND r.finished_at IS NULL LIMIT 2`,
        own.workspaceId,
        kind,
      )
      for (const { id: executionId } of runs)
        for (const [turn, choose] of choicesOf(services.store, [schema], own).slice(0, 6).entries())
          for (const make of [shortestInput, exampleInput]) {
            const callId = `${name} ${turn} ${make.name}`
            await mayFail(
              founder.callRunnerTool({ executionId, callId, name, input: make([schema], choose) }),
            )
          }
    }
  const { passes } = await found()
  for (const days of [1, 7, 31]) {
    passes(days * 24 * 60)
    await window.show(own)
    await others.clocksTurn(`${days} days later`, 1000)
    await others.agentsFinish(own.workspaceId)
    await others.founderDecides(own.workspaceId)
  }
  expectAllTold(window, 50)
})
