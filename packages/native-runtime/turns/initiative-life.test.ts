// What becomes of an initiative, with the real Claude Code behind a real server; only its model is played.
import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { sampleAgent } from '../../api-server/sample/sample-agent.ts'
import { caller } from '../../api-server/testing/fill-workspace.ts'
import { measureOf, observationOfMeasures } from '../../api-server/testing/observation-config.ts'
import { eventually, type FounderWithAgents, founderWithAgents } from '../testing/founder-with-agents.ts'
import { answered, type Heard, type Step } from '../testing/script.ts'

vi.setConfig({ testTimeout: 240_000, hookTimeout: 60_000 })

let at: FounderWithAgents
let sessionId: string
beforeEach(async () => {
  at = await founderWithAgents()
})
afterEach(() => at.close())

const own = () => ({ workspaceSlug: at.founder.workspaceSlug })
const read = () => at.founder.client.getMission.query({ sessionId })

const said = (words: string) =>
  eventually(async () => {
    const mission = await read()
    expect(mission?.messages.map(message => message.content)).toContain(words)
    expect(mission?.run?.status).toBe('Completed')
    return mission!
  })

async function start(objective: string, ...steps: Step[]) {
  at.agents.model.on(objective, ...steps)
  const { client } = at.founder
  const mission = { ...own(), objective, workingDirectory: at.agents.folder }
  sessionId = (await client.startMission.mutate(mission)).sessionId
}

const propose: Step = ({ results }) => ({
  host: 'propose_plan',
  input: {
    target: 'Ten bookings',
    closeCondition: 'By May',
    plan: answered(results, 'artifactId'),
  },
})

/** Decides on the one proposal whose payload names the words. */
async function decide(words: string, decision: 'approve' | 'revise', reason?: string) {
  const { client } = at.founder
  const action = await eventually(async () => {
    const rows = await client.listDecisionQueue.query(own())
    const found = rows.find(row => row.kind === 'action' && JSON.stringify(row.payload).includes(words))
    if (found?.kind !== 'action') throw new Error(`No proposal names ${words}.`)
    return found
  })
  const expectedActionHash = action.actionHash ?? undefined
  await client.decideAction.mutate({ actionId: action.id, decision, expectedActionHash, reason })
}

it('is planned, changed, designed, built in two steps, released, measured and resolved', async () => {
  const { client } = at.founder
  const { model, folder } = at.agents
  const file = (name: string) => path.join(folder, name)
  const tasks: Record<string, string> = {}
  const remember =
    (title: string, step: Step): Step =>
    heard => {
      tasks[title] = answered(heard.results, 'taskId')
      return typeof step === 'function' ? step(heard) : step
    }
  await start(
    'Open the season',
    { host: 'save_task', input: { fields: { title: 'Prices', acceptanceCriteria: 'All berths' } } },
    remember('Prices', () => ({
      host: 'save_task',
      input: { fields: { title: 'Letters', dependencyIds: [tasks.Prices] } },
    })),
    remember('Letters', {
      host: 'save_document',
      input: { title: 'Season', type: 'plan', content: 'Prices, then letters.' },
    }),
    propose,
    { say: 'The plan is ready.' },
  )
  await said('The plan is ready.')
  model.on(
    'Only regulars',
    () => ({
      host: 'save_task',
      input: { taskId: tasks.Letters, fields: { description: 'To regulars' } },
    }),
    propose,
    { say: 'The plan is changed.' },
  )
  await decide('Ten bookings', 'revise', 'Only regulars')
  await said('The plan is changed.')

  model.on(
    'Approved: a plan',
    { host: 'request_design', input: { title: 'Letterhead', prompt: 'Calm' } },
    { say: 'The design is asked for.' },
  )
  await decide('To regulars', 'approve')
  const planned = await said('The design is asked for.')
  expect(planned).toMatchObject({ stage: 'Executing', outcome: 'Ten bookings' })

  const founder = caller(at.server.server.services, 'ada@example.com')
  const design = planned.links.find(link => link.kind === 'design_request')!
  await sampleAgent(founder).designs(design.ref, 'letterhead', 'A calm letterhead')
  model.on(
    'Design approved',
    () => ({
      host: 'propose_plan_change',
      input: {
        summary: 'Use the letterhead',
        edits: [{ op: 'update', taskId: tasks.Letters, fields: { acceptanceCriteria: 'On the letterhead' } }],
      },
    }),
    { say: 'The plan should change.' },
  )
  const shown = (await client.listDecisionQueue.query(own())).find(row => row.kind === 'design')
  if (shown?.kind !== 'design') throw new Error('No design waits.')
  const { jobId, artifactId, versionId, contentHash } = shown
  await client.approveInitiativeDesign.mutate({ jobId, artifactId, versionId, contentHash })
  await said('The plan should change.')

  model.on(
    'task changed',
    () => ({ host: 'propose_build', input: { taskId: tasks.Letters } }),
    () => ({ host: 'propose_build', input: { taskId: tasks.Prices } }),
    { say: 'Both can be built.' },
  )
  await decide('Use the letterhead', 'approve')
  await said('Both can be built.')

  // What the Builds themselves are told: the second waits for the first, though it was approved before it.
  const done =
    (title: string): Step =>
    () => ({
      host: 'save_task',
      input: { taskId: tasks[title], fields: { status: 'done' } },
    })
  const readDesign =
    (input: (heard: Heard) => object): Step =>
    heard => ({ host: 'read_design', input: { designId: design.ref, ...input(heard) } })
  let seen = { picture: false, source: '' }
  model.on(
    '## Acceptance criteria\nOn the letterhead',
    readDesign(({ body }) => ({ designId: /“Letterhead” \(design ([\w-]+)/.exec(body)?.[1] })),
    readDesign(({ results }) => ({ screen: answered(results, 'id') })),
    readDesign(({ results }) => ({ file: answered(results, 'sourcePath') })),
    ({ body, results }) => {
      seen = { picture: body.includes('"image/webp"'), source: results.at(-1)! }
      const prices = existsSync(file('prices.txt')) ? readFileSync(file('prices.txt'), 'utf8') : 'too early'
      return { write: file('letters.txt'), content: prices }
    },
    done('Letters'),
    { say: 'Letters are written.' },
  )
  await decide('On the letterhead', 'approve')
  await eventually(async () => expect((await read())!.builds).toMatchObject([{ waitsFor: ['Prices'] }]))
  model.on(
    '## Acceptance criteria\nAll berths',
    { write: file('prices.txt'), content: '49\n' },
    done('Prices'),
    {
      say: 'Prices stand.',
    },
  )
  await decide('"title":"Prices"', 'approve')
  await eventually(async () => expect(readFileSync(file('letters.txt'), 'utf8')).toBe('49\n'))
  expect(seen).toEqual({ picture: true, source: expect.stringContaining('<Berths') })
  const letters = (await read())!.builds.find(build => build.title === 'Letters')!
  const { design: against } = (await client.getBuildSession.query({ sessionId: letters.id }))!
  expect(against).toEqual({ id: artifactId, title: 'Letterhead' })
  const built = await eventually(async () => {
    const mission = (await read())!
    expect(mission.events.filter(event => event.type === 'build_finished')).toHaveLength(2)
    expect(mission.run?.status).toBe('Completed')
    return mission
  })
  expect(built.builds.map(build => [build.done, build.total])).toEqual([
    [1, 1],
    [1, 1],
  ])

  model.on(
    'Close it',
    () => ({
      host: 'update_initiative',
      input: {
        stage: 'Verifying',
        closingReview: { artifactId, summary: 'Both are there.', answers: [], founderSteps: [] },
      },
    }),
    { say: 'Ready to release.' },
  )
  await client.steerMission.mutate({ sessionId, content: 'Close it' })
  await said('Ready to release.')
  model.on(
    'Marked released',
    {
      host: 'record_reading',
      input: {
        metric: {
          label: 'Bookings',
          description: '',
          format: 'count',
          aggregation: 'snapshot',
          goodDirection: 'up',
        },
        value: 12,
        observedAt: new Date(Date.now() - 86_400_000).toISOString(),
        source: 'The book',
      },
    },
    { say: 'Twelve so far.' },
  )
  await client.markInitiativeReleased.mutate({ missionId: sessionId })
  expect((await said('Twelve so far.')).stage).toBe('RollingOut')

  const metricId = answered(
    model.heard.flatMap(({ results }) => results),
    'metricId',
  )
  const measure = measureOf({
    metricId,
    criterion: { kind: 'threshold', of: 'value', comparator: 'at_least', value: 10 },
  })
  const config = observationOfMeasures([measure], { missionId: sessionId })
  const { id } = await client.saveObservation.mutate({ ...own(), config })
  model.on('Watch whether more boaters book', {
    host: 'report_check',
    input: {
      overall: 'on_track',
      headline: 'Reached',
      summary: 'Twelve bookings.',
      findings: [{ measureId: measure.id, state: 'on_track', explanation: 'Twelve' }],
    },
  })
  await client.checkObservation.mutate({ ...own(), id })
  await eventually(async () =>
    expect((await client.getObservation.query({ ...own(), id })).latestCheck?.overall).toBe('on_track'),
  )
  expect((await read())!.setup).toMatchObject([{ id, kind: 'observation', status: 'active' }])
  const verdict = { sessionId, verdict: 'inconclusive' as const, summary: 'Twelve bookings by April.' }
  expect(await client.resolveMission.mutate(verdict)).toEqual({ verdict: 'met', overrode: true })
  expect((await read())!.stage).toBe('Resolved')
})

it('is abandoned with its Builds, reopened by a word, and goes on after a failure', async () => {
  const { client } = at.founder
  const { model } = at.agents
  await start(
    'Paint the boat',
    { host: 'save_task', input: { fields: { title: 'Sand it', acceptanceCriteria: 'Smooth' } } },
    { host: 'save_document', input: { title: 'Paint', type: 'plan', content: 'Sand, then paint.' } },
    propose,
  )
  model.on('Approved: a plan', ({ results }) => ({
    host: 'propose_build',
    input: { taskId: answered(results, 'taskId') },
  }))
  model.on('## Acceptance criteria\nSmooth', { run: 'sleep 60' })
  await decide('Ten bookings', 'approve')
  await decide('"title":"Sand it"', 'approve')
  await eventually(async () => expect((await read())!.builds).toMatchObject([{ runStatus: 'Running' }]))
  await client.closeMission.mutate({ sessionId })
  await vi.waitFor(() => expect(at.runner.isBusy()).toBe(false), 60_000)
  expect(await read()).toMatchObject({ stage: 'Abandoned', builds: [{ status: 'CANCELLED' }] })

  model.on('Blue after all', { limitUntil: new Date(Date.now() + 3_600_000) })
  await client.steerMission.mutate({ sessionId, content: 'Blue after all' })
  const failed = await eventually(async () => {
    const mission = (await read())!
    expect(mission.run?.status).toBe('Failed')
    return mission
  })
  expect(failed).toMatchObject({
    stage: 'Reopened',
    run: { errorMessage: expect.stringMatching(/limit\. It resets/) },
  })

  model.on('Continue from', ({ said }) => ({
    say: said.some(words => words.includes('Blue after all')) ? 'Blue it is.' : 'What was it about?',
  }))
  await client.steerMission.mutate({ sessionId, content: 'Continue from where the last turn stopped.' })
  await said('Blue it is.')
})
