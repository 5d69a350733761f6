// Whoever is led somewhere by news has before their eyes what they tell of: it counts as read, and nobody tells it again.

import { operationAction, type SalesLead } from '@quorvane/operating-contracts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ActionRow } from '../../packages/api-server/decisions/action-row.ts'
import { queueExecution, settle } from '../../packages/api-server/decisions/execution.ts'
import { propose } from '../../packages/api-server/decisions/propose.ts'
import { keepSaid } from '../../packages/api-server/sales/keep-said.ts'
import { documentOf, type SalesRow, writeSalesRecord } from '../../packages/api-server/sales/sales-record.ts'
import {
  connectSampleDevice,
  type SampleAgent,
  sampleAgent,
} from '../../packages/api-server/sample/sample-agent.ts'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { says } from '../../packages/api-server/sample/scene.ts'
import { fillOperations } from '../../packages/api-server/testing/fill-operations.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

let sample: Sample
let founder: ReturnType<typeof caller>
let agent: SampleAgent
let workspaceSlug: string
beforeAll(async () => {
  sample = await startSample()
  founder = caller(sample.server.server.services, SAMPLE_FOUNDER)
  agent = sampleAgent(founder)
  await connectSampleDevice(founder, null)
  workspaceSlug = (await founder.listWorkspaces())[0]!.slug
})
afterAll(() => sample?.close())

const LONG = 'It stands in the harbour.\n\n'.repeat(80)

async function answerInTalk(words: string, page: Page) {
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'A ticket for families' })
  await agent.reports(sessionId, says(LONG))
  await goTo(page, `/initiatives/${sessionId}`)
  await page.getByText('It stands in the harbour.').last().hover()
  await page.mouse.wheel(0, -1000)
  await goTo(page, '/')
  await heading(page, 'CIC')
  await agent.reports(sessionId, says(words))
  await agent.ends(sessionId)
}

async function answerAboutFinding(words: string) {
  const { observations } = await founder.listObservations({ workspaceSlug })
  const { id } = observations.find(({ latestCheck }) => latestCheck)!
  const { runs } = await founder.getObservation({ workspaceSlug, id })
  const runId = runs.at(-1)!.id
  const { conversationId } = await founder.getAutomationConversation({ workspaceSlug, runId })
  await founder.sendObservationMessage({ workspaceSlug, id, runId, message: 'Why?' })
  await agent.reports(conversationId!, says(words))
  await agent.ends(conversationId!)
}

async function leadAnswers(words: string) {
  const { store } = sample.server.server.services
  const row = store.get<SalesRow>(`SELECT * FROM sales_records WHERE document ->> 'stageId' = 'contacted'`)!
  store.write(touch => writeSalesRecord(store, touch, row, { ...documentOf<SalesLead>(row), notes: LONG }))
  const reply = { kind: 'reply' as const, messageId: 'a1', text: words, at: store.now().toISOString() }
  keepSaid(store, row.workspace_id, row.id, [reply])
}

async function operationFails(words: string) {
  const { services } = sample.server.server
  const { store } = services
  const { id: workspaceId } = (await founder.listWorkspaces())[0]!
  const executionId = store.write(touch => {
    fillOperations(services, workspaceId, 'Credit a marina')
    const prepared = store.get<{ id: string; version_id: string; document: string }>(
      'SELECT * FROM operation_preparations',
    )!
    const { id } = propose(services, touch, { workspaceId, missionId: null, atOnce: true }, operationAction, {
      preparationId: prepared.id,
      preparationVersionId: prepared.version_id,
      preparation: JSON.parse(prepared.document),
    })
    const execution = queueExecution(store, store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', id)!)
    store.run(`UPDATE executions SET state = 'running' WHERE id = ?`, execution)
    return execution
  })
  store.write(touch => settle(services, touch, executionId, { state: 'failed', summary: words }, 'source'))
}

test.each([
  ['at the end of a talk that was read further up', answerInTalk],
  ['in a closed log', answerAboutFinding],
  ['beneath all that is known of a lead', leadAnswers],
  ['beneath the settings of the tool server', operationFails],
])('news lead to what stands %s', async (words, happens) => {
  const { page, failures } = await sample.open()
  await happens(words, page)
  await page.getByRole('button', { name: /^Notifications/ }).click()
  const bell = page.getByRole('dialog', { name: 'Notifications' })
  await bell.getByRole('button', { name: words }).click()
  await bell.waitFor({ state: 'detached' })
  // What loads above it would push it away.
  await page.waitForTimeout(1000)
  const shown = () =>
    page
      .getByText(words)
      .last()
      .evaluate(
        element =>
          new Promise<number>(done =>
            new IntersectionObserver(([entry]) => done(entry!.intersectionRatio)).observe(element),
          ),
      )
  await expect.poll(shown).toBe(1)
  expect(failures).toEqual([])
  await page.context().close()
})
