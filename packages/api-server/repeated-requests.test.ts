// Generated from the router, so that a new procedure is covered from the day it exists: an answer that got lost makes
// nobody's record, message or proposal twice.
import { emptySalesLead } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type ZodType, z } from 'zod'
import { exampleInput, shortestInput } from './testing/example-input.ts'
import { type Caller, type Filled, fillWorkspace } from './testing/fill-workspace.ts'
import { choicesOf } from './testing/own-input.ts'
import { type Requests, startCompanies } from './testing/requests/company.ts'
import { MUTATIONS, PREPARED } from './testing/requests/prepared.ts'

let companies: Awaited<ReturnType<typeof startCompanies>>
let founder: Caller
let own: Filled
beforeAll(async () => {
  companies = await startCompanies()
  founder = companies.founder
  own = await fillWorkspace(companies.services, founder, 'words')
})
afterAll(() => companies.close())

/** What nobody sees: the log of changes, and readings that are thrown away after a day. */
const UNSEEN = `('changes', 'sqlite_sequence', 'operation_preparations')`

function rowCounts() {
  const { store } = companies.services
  const tables = store.all<{ name: string }>(
    `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT IN ${UNSEEN}`,
  )
  return tables.map(({ name }) => ({
    name,
    ...store.get<{ rows: number }>(`SELECT count(*) AS rows FROM ${name}`),
  }))
}

/** Also by the older names. */
const takesRequestId = (inputs: ZodType[]) =>
  /"(requestId|requestKey|discussionRequestId)":/.test(
    JSON.stringify(inputs.map(input => z.toJSONSchema(input, { io: 'input', unrepresentable: 'any' }))),
  )

async function inputsOf(name: string, schemas: ZodType[]) {
  const prepare = PREPARED[name as keyof Requests]
  if (prepare) return [await prepare(await companies.found())]
  const choices = choicesOf(companies.services.store, schemas, own)
  return choices.flatMap(choose => [shortestInput(schemas, choose), exampleInput(schemas, choose)])
}

describe('a request that comes again makes nothing new', () => {
  it.each(MUTATIONS)('%s', async (name, { _def: { inputs } }) => {
    const call = founder[name as keyof Caller] as unknown as (input: unknown) => Promise<unknown>
    const answerTo = (input: unknown) => call(input).then(answer => ({ answer: answer ?? null }))
    const refusals: unknown[] = []
    let carriedOut = 0
    for (const [turn, example] of (await inputsOf(name, inputs)).entries()) {
      const id = `${name} ${turn}`
      const input = { ...(example as object), requestId: id, discussionRequestId: id }
      const first = await answerTo(input).catch(refusal => void refusals.push(refusal))
      if (!first) continue
      carriedOut++
      const before = rowCounts()
      const again = await answerTo(input).catch(() => null)
      expect(rowCounts()).toEqual(before)
      // Others may refuse, as their records say that it is done.
      if (takesRequestId(inputs)) expect(again).toEqual(first)
    }
    // Refused, it proves nothing: tell in `testing/requests` what it needs.
    expect(carriedOut, String(refusals)).toBeGreaterThan(0)
  })
})

it('takes the same request with other content for a new one', async () => {
  const { slug: workspaceSlug } = await founder.createWorkspace({ name: 'Quays', timezone: 'UTC' })
  const requestId = 'edited since'
  const start = (objective: string) =>
    founder.startMission({ workspaceSlug, objective, discussionRequestId: requestId })
  const first = await start('A quay')
  const second = await start('A longer quay')
  expect(second).not.toEqual(first)
  expect(await start('A quay')).toEqual(first)

  const { sessionId } = second
  const say = (content: string) => founder.steerMission({ sessionId, content, requestId })
  await say('Of wood')
  await say('Of stone')
  await say('Of stone')
  const said = companies.services.store.all<{ content: string }>(
    'SELECT content FROM messages WHERE conversation_id = ? ORDER BY rowid',
    sessionId,
  )
  expect(said.map(({ content }) => content)).toEqual(['A longer quay', 'Of wood', 'Of stone'])
})

it('changes a new record that an earlier try made, where a founder edited it before trying again', async () => {
  const { slug: workspaceSlug } = await founder.createWorkspace({ name: 'Leads', timezone: 'UTC' })
  const save = (title: string) =>
    founder.saveSalesRecord({
      workspaceSlug,
      requestId: 'a new lead',
      document: { ...emptySalesLead('2026-03-02T12:00:00Z'), title },
    })
  const { id } = await save('Ada')
  expect(await save('Ada Lang')).toMatchObject({ id, document: { title: 'Ada Lang' } })
  expect(await save('Ada')).toMatchObject({ id, document: { title: 'Ada' } })
  const { leads } = await founder.listSalesRecords({ workspaceSlug })
  expect(leads).toHaveLength(1)
})
