import type { ContentProgram, InitiativeAd, MissionRecord } from '@quorvane/api-server'
import type { ProjectSummary } from '@shared/studio/project.ts'
import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Link } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { type Answers, refusal } from '../../../testing/api-stub.ts'
import { stubDesktop } from '../../../testing/desktop-stub.ts'
import { socialPost } from '../../../testing/posts.ts'
import {
  actionRecord,
  missionLink,
  missionMessage,
  missionRecord,
  READY_RUNTIMES,
  runPrompt,
} from '../../../testing/records.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { BuildSteering } from './builds/BuildSteering.tsx'
import { MissionRoom } from './MissionRoom.tsx'

const accepted = () => null as never
const field = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'Message' })
const button = (name: string | RegExp) => screen.getByRole('button', { name })
const discussion = { ...missionRecord().engineOptions, surface: 'company_discussion' as const }
const queued = (id: string) => ({ id, content: id, createdAt: new Date().toISOString() })
const run = (
  status: 'Running' | 'AwaitingInput' | 'Failed' | 'Stopped',
  errorMessage: string | null = null,
) => ({
  id: 'run-1',
  status,
  errorMessage,
  finishedAt: null,
  capabilities: { model: null },
})
const failedBuild = {
  id: 'b1',
  title: 'Import',
  status: 'FAILED' as const,
  runStatus: null,
  held: false,
  blocked: ['Keys', 'Data'],

  done: 0,
  total: 2,
  currentTask: null,
  latestReply: null,
  agents: [],
}

const proposedBuild = actionRecord({
  type: 'start_build',
  missionId: 'm1',
  payload: {
    workItemId: 't1',
    title: 'Order page',
    description: '',
    outcome: '',
    acceptanceCriteria: '',
    workingDirectory: null,
  },
})

beforeEach(() => {
  localStorage.clear()
})

async function openRoom(record: Partial<MissionRecord> = {}, answers: Answers = {}, query = '') {
  const opened = renderScreen(
    <>
      <Link to="/initiatives/m2">Next</Link>
      <Link to="/initiatives/m1">Back</Link>
      <MissionRoom />
    </>,
    {
      getMission: ({ sessionId }) =>
        missionRecord({
          title: sessionId,
          updatedAt: new Date().toISOString(),
          ...record,
          id: sessionId,
        }),
      listDecisionQueue: [],
      listWorkItems: [],
      getNativeRuntimes: { availability: 'online' } as never,
      listWorkspaceArtifacts: [],
      listWorkspaceDesigns: [],
      getWorkspace: { workingDirectories: [] } as never,
      steerMission: accepted,
      ...answers,
    },
    { route: `/initiatives/m1${query}`, path: '/initiatives/:missionId' },
  )
  await field()
  return opened
}

it('sends what was written, and shows it at once', async () => {
  const { user, called } = await openRoom()
  await user.type(await field(), ' Start with Kiel ')
  await user.click(button('Send'))
  await waitFor(async () => expect(await field()).toHaveValue(''))
  expect(called('steerMission')[0]?.input).toEqual({
    requestId: expect.any(String),
    sessionId: 'm1',
    content: 'Start with Kiel',
  })
})

it('puts what a stop hands back in front of the draft', async () => {
  const { user } = await openRoom(
    { run: run('Running'), queued: [queued('a'), queued('b')] },
    { stopMission: { discarded: [queued('a'), queued('b')] } },
  )
  await user.type(await field(), 'c')
  await user.click(button('Stop'))
  await waitFor(async () => expect(await field()).toHaveValue('a\n\nb\n\nc'))
})

/** Sends "X", which arrives when the test says so. */
async function sendSlowly(answers: Answers = {}) {
  let arrive = () => {}
  const sent = new Promise<void>(resolve => {
    arrive = resolve
  })
  const opened = await openRoom({ run: run('Running') }, { steerMission: () => sent as never, ...answers })
  await opened.user.type(await field(), 'X')
  await opened.user.click(button('Steer'))
  return { ...opened, arrive: () => act(async () => arrive()) }
}

it('hands a message back once that was stopped on its way', async () => {
  const { user, called, arrive } = await sendSlowly({
    stopMission: { discarded: [queued('a'), queued('X')] },
  })
  await user.click(button('Stop'))
  await waitFor(() => expect(called('stopMission')).toHaveLength(1))
  await arrive()
  await waitFor(async () => expect(await field()).toBeEnabled())
  expect(await field()).toHaveValue('a\n\nX')
})

it('empties the draft of what arrived after the founder had moved on', async () => {
  const { user, arrive } = await sendSlowly()
  await user.click(screen.getByRole('link', { name: 'Next' }))
  await screen.findByRole('heading', { name: 'm2' })
  await user.type(await field(), 'Y')
  await arrive()
  expect(await field()).toHaveValue('Y')
  await user.click(screen.getByRole('link', { name: 'Back' }))
  await screen.findByRole('heading', { name: 'm1' })
  expect(await field()).toHaveValue('')
})

it('hands messages back to the conversation that they were written in', async () => {
  let answer = (_: { discarded: ReturnType<typeof queued>[] }) => {}
  const stopped = new Promise<{ discarded: ReturnType<typeof queued>[] }>(resolve => {
    answer = resolve
  })
  const { user } = await openRoom({ run: run('Running') }, { stopMission: () => stopped as never })
  await user.click(button('Stop'))
  await user.click(screen.getByRole('link', { name: 'Next' }))
  await screen.findByRole('heading', { name: 'm2' })
  await act(async () => answer({ discarded: [queued('a')] }))
  expect(await field()).toHaveValue('')
})

const elsewhere = () =>
  refusal('PRECONDITION_FAILED', 'Your Mac is away. Continue in the cloud?', 'SESSION_CAN_CONTINUE_IN_CLOUD')

it('says on return why a message could not be taken back', async () => {
  let refuse = () => {}
  const taken = new Promise<never>((_, reject) => {
    refuse = () => reject(refusal('CONFLICT', 'The agent has already taken this message.'))
  })
  const { user } = await openRoom(
    { run: run('Running'), queued: [queued('a')] },
    { withdrawMissionMessage: () => taken },
  )
  await user.click(await screen.findByRole('button', { name: 'Remove' }))
  await user.click(screen.getByRole('link', { name: 'Next' }))
  await screen.findByRole('heading', { name: 'm2' })
  await act(async () => refuse())
  expect(screen.queryByRole('alert')).toBeNull()
  await user.click(screen.getByRole('link', { name: 'Back' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('The agent has already taken this message.')
})

it('offers the other device instead of a failure, and sends again there', async () => {
  let away = true
  const { user, called } = await openRoom(
    {},
    {
      steerMission: () => {
        if (away) throw elsewhere()
        return accepted()
      },
      switchSessionDevice: () => {
        away = false
        return accepted()
      },
    },
  )
  await user.type(await field(), 'Go on')
  await user.click(button('Send'))
  const offer = await screen.findByRole('alert')
  expect(offer).toHaveTextContent('Your Mac is away. Continue in the cloud?')
  await user.click(within(offer).getByRole('button', { name: 'Continue in the cloud' }))
  await waitFor(() => expect(called('steerMission')).toHaveLength(2))
  expect(called('switchSessionDevice')[0]?.input).toEqual({ sessionId: 'm1', device: 'cloud' })
  expect(called('steerMission')[1]?.input).toEqual({
    requestId: expect.any(String),
    sessionId: 'm1',
    content: 'Go on',
  })
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull())
})

it('sends nothing on the other device once the founder has moved on', async () => {
  let answer = () => {}
  const switched = new Promise<void>(resolve => {
    answer = resolve
  })
  const { user, called } = await openRoom(
    {},
    {
      steerMission: () => {
        throw elsewhere()
      },
      switchSessionDevice: () => switched as never,
    },
  )
  await user.type(await field(), 'Go on')
  await user.click(button('Send'))
  await user.click(await screen.findByRole('button', { name: 'Continue in the cloud' }))
  await user.click(screen.getByRole('link', { name: 'Next' }))
  await screen.findByRole('heading', { name: 'm2' })
  await act(async () => answer())
  expect(called('steerMission')).toHaveLength(1)
  expect(screen.queryByRole('alert')).toBeNull()
})

it('continues a failed turn without touching the draft', async () => {
  const { user, called } = await openRoom({ run: run('Failed', 'Out of memory') })
  await user.type(await field(), 'Later')
  await user.click(button('Continue'))
  await waitFor(() => expect(called('steerMission')).toHaveLength(1))
  expect(called('steerMission')[0]?.input).toMatchObject({
    content: 'Continue from where the last turn stopped.',
  })
  expect(await field()).toHaveValue('Later')
})

it('says that the agent was stopped until it is at work again', async () => {
  let status: 'Stopped' | 'Running' = 'Stopped'
  const { user } = await openRoom({}, { getMission: () => missionRecord({ id: 'm1', run: run(status) }) })
  expect(screen.getByText('The agent was stopped. Write to go on.')).toBeVisible()
  status = 'Running'
  await user.type(await field(), 'Go on')
  await user.click(button('Send'))
  await waitFor(() => expect(screen.queryByText(/was stopped/)).toBeNull())
})

it('continues no failed turn before an agent tool is installed', async () => {
  const missing = { state: 'missing' as const, detail: 'Claude Code is not installed yet.' }
  await openRoom(
    { run: { ...run('Failed'), capabilities: { model: 'claude-opus-5-5' } as never } },
    { getNativeRuntimes: { ...READY_RUNTIMES, probes: { claude: missing } } },
  )
  expect(await screen.findByText(missing.detail)).toBeVisible()
  expect(button('Continue')).toBeDisabled()
})

it('takes no messages in an archived discussion', async () => {
  await openRoom({ stage: 'Abandoned', engineOptions: discussion, run: run('Failed') })
  expect(await field()).toHaveAttribute('readonly')
  expect(screen.getByRole('link', { name: 'Restore it from Discussions' })).toBeVisible()
  expect(screen.queryByRole('button', { name: 'Continue' })).toBeNull()
})

it('counts what needs attention, and shows each thing', async () => {
  const { user } = await openRoom(
    { pendingPrompts: [runPrompt()], builds: [failedBuild] },
    { listDecisionQueue: [actionRecord({ missionId: 'm1' }), actionRecord({ id: 'x', missionId: 'm2' })] },
  )
  await user.click(await screen.findByRole('button', { name: '4 need attention' }))
  const drawer = await screen.findByRole('dialog', { name: 'Needs attention' })
  expect(within(drawer).getByText('Keys · Import')).toBeVisible()
  expect(within(drawer).getByRole('region', { name: /Waiting for you/ })).toBeVisible()
})

it.each([
  ['Decision: Build — Order page', {}, { listDecisionQueue: [proposedBuild] }],
  ['Decision: Build — Order page', { engineOptions: discussion }, { listDecisionQueue: [proposedBuild] }],
  ['Permission: npm test', { pendingPrompts: [runPrompt()] }, {}],
])('leads from the end of the conversation to what waits: %s', async (name, record, answers) => {
  const { user } = await openRoom(record, answers)
  const line = within(await screen.findByRole('region', { name })).getByRole('button')
  await user.click(button('Details'))
  await user.click(line)
  const drawer = await screen.findByRole('dialog', { name: 'Needs attention' })
  const what = name.startsWith('Decision') ? 'Approve' : 'Allow once'
  await user.click(within(drawer).getByRole('button', { name: what }))
  if (what === 'Approve') await waitFor(() => expect(line).not.toBeInTheDocument())
})

it('waits for nobody once it is closed', async () => {
  const failed = missionLink({ ref: 'j1', kind: 'design_request', metadata: { status: 'failed' } })
  await openRoom({ stage: 'Abandoned', builds: [failedBuild], links: [failed] })
  expect(screen.queryByRole('button', { name: /need attention/ })).toBeNull()
})

it('waits for no look at a design once a newer one was asked for', async () => {
  const asked = (ref: string, status: string) =>
    missionLink({ ref, kind: 'design_request', metadata: { status, projectId: ref } })
  await openRoom({ links: [asked('j2', 'running'), asked('j1', 'review')] })
  expect(screen.queryByRole('button', { name: /need attention/ })).toBeNull()
})

it('approves exactly the payload that it shows', async () => {
  const { user, called } = await openRoom(
    {},
    {
      listDecisionQueue: [actionRecord({ missionId: 'm1', payload: { b: 1, a: { d: 2, c: 3 } } })],
      decideAction: accepted,
    },
    '?review=action-action-1',
  )
  const action = await screen.findByRole('article')
  expect(action).toHaveTextContent('{ "a": { "c": 3, "d": 2 }, "b": 1 }')
  await user.click(within(action).getByRole('button', { name: 'Approve' }))
  expect(called('decideAction')[0]?.input).toMatchObject({
    actionId: 'action-1',
    decision: 'approve',
    expectedActionHash: 'hash-1',
  })
})

it('gives a refused decision back where it was made, with the keyboard, until another takes its place', async () => {
  let waiting = [actionRecord({ missionId: 'm1' })]
  const { user, queryClient } = await openRoom(
    {},
    {
      listDecisionQueue: () => waiting,
      decideAction: () => {
        throw refusal('CONFLICT', 'The proposal has changed.')
      },
    },
    '?review=action-action-1',
  )
  await user.click(within(await screen.findByRole('article')).getByRole('button', { name: 'Approve' }))
  const back = await screen.findByRole('article')
  await waitFor(() => expect(back).toHaveTextContent('The proposal has changed.'))
  expect(back).toHaveFocus()
  waiting = [actionRecord({ id: 'action-2', missionId: 'm1', replaces: ['action-1'] })]
  await act(() => queryClient.invalidateQueries())
  await waitFor(() => expect(screen.queryByText('The proposal has changed.')).toBeNull())
  waiting = []
  await act(() => queryClient.invalidateQueries())
  await act(() => new Promise(done => setTimeout(done, 500)))
  expect(screen.queryByText('The proposal has changed.')).toBeNull()
})

it('goes through waiting actions by key, and counts on what was put off', async () => {
  const { user } = await openRoom(
    {},
    { listDecisionQueue: ['a1', 'a2'].map(id => actionRecord({ id, missionId: 'm1' })) },
    '?review=attention',
  )
  await screen.findAllByRole('article')
  await user.keyboard('jj')
  expect(screen.getAllByRole('article')[1]).toHaveFocus()
  await user.keyboard('l')
  expect(await screen.findByText('1 decision put off for later')).toBeVisible()
  expect(screen.getAllByRole('article')).toHaveLength(1)
  expect(button('2 need attention')).toBeVisible()
})

const design = missionLink({
  ref: 'j1',
  kind: 'design_request',
  title: 'Board',
  metadata: { status: 'queued' },
})

it.each([
  ['attention', 'Needs attention'],
  ['action-1', 'Needs attention'],
  ['initiative-signals', 'Summary'],
  ['design-j1', 'Status'],
])('opens at %s', async (review, panel) => {
  const { user } = await openRoom({ links: [design] }, {}, `?review=${review}`)
  expect(await screen.findByRole('dialog', { name: panel })).toBeVisible()
  // Once only: what the founder closed stays closed.
  await user.click(button('Close details'))
  await user.type(await field(), 'x')
  expect(screen.queryByRole('dialog')).toBeNull()
})

it('opens no panel that a discussion doesn’t have', async () => {
  await openRoom({ engineOptions: discussion }, {}, '?review=initiative-signals')
  expect(screen.queryByRole('dialog')).toBeNull()
})

it.each([
  ['Executing', 1],
  ['Resolved', 0],
] as const)('an old link asks for the verdict on what is %s %i times', async (stage, times) => {
  await openRoom({ stage }, {}, '?review=initiative-verdict')
  expect(await screen.findByRole('dialog', { name: 'Summary' })).toBeVisible()
  expect(screen.queryAllByRole('button', { name: 'Record verdict' })).toHaveLength(times)
})

it('records a verdict, says what ends with it, and when the readings outweighed it', async () => {
  const delivered = { ...failedBuild, id: 'b2', title: 'Export', status: 'READY_FOR_REVIEW' as const }
  const { user, called } = await openRoom(
    { builds: [failedBuild, delivered] },
    { resolveMission: { verdict: 'not_met', overrode: true } },
  )
  await user.click(button('Close initiative'))
  await user.click(await screen.findByRole('menuitem', { name: 'Resolve…' }))
  const record = await screen.findByRole('button', { name: 'Record verdict' })
  expect(screen.getByText('This Build is cancelled with it: Import.')).toBeVisible()
  const summary = screen.getByRole('textbox', { name: 'Verdict summary' })
  await user.type(summary, '  ')
  expect(record).toBeDisabled()
  await user.type(summary, 'Few came back')
  await user.click(record)
  expect(
    await screen.findByText('Recorded not met from the readings, not inconclusive as chosen.'),
  ).toBeVisible()
  expect(called('resolveMission')[0]?.input).toMatchObject({ summary: 'Few came back' })
  // The next verdict has words of its own.
  await user.click(button('Close initiative'))
  await user.click(await screen.findByRole('menuitem', { name: 'Resolve…' }))
  expect(await screen.findByRole('textbox', { name: 'Verdict summary' })).toHaveValue('')
})

it('says that an abandoned initiative leaves what its Build changed', async () => {
  // Its latest turn only answered a question.
  const lead = { id: 'a1', name: 'Codex', role: 'lead' as const, running: false, steps: 0, lines: [] }
  const delivered = {
    ...failedBuild,
    status: 'READY_FOR_REVIEW' as const,
    runStatus: 'Completed' as const,
    agents: [lead],
  }
  const { user } = await openRoom({ builds: [delivered] })
  await user.click(button('Close initiative'))
  await user.click(await screen.findByRole('menuitem', { name: 'Abandon…' }))
  const dialog = await screen.findByRole('dialog', { name: 'Abandon initiative' })
  expect(dialog).toHaveTextContent('What a Build changed in your files stays')
})

it('says what goes down with an abandoned initiative, and closes the question with the room', async () => {
  const film = { id: 'r1', programId: null, selectedRenderId: null, updatedAt: '2026-03-02' }
  const automation = { kind: 'automation' as const, enabled: true }
  const { user, called } = await openRoom(
    {
      builds: [failedBuild],
      setup: [
        { ...automation, id: 'a1', name: 'Digest' },
        { ...automation, id: 'a2', name: 'Switched off', enabled: false },
      ],
    },
    {
      listCreativeRuns: [
        { ...film, title: 'Dawn', state: 'planning', missionId: 'm1' },
        { ...film, title: 'Finished', state: 'ready', missionId: 'm1' },
        { ...film, title: 'Elsewhere', state: 'planning', missionId: 'm2' },
      ],
      listContentFormats: [],
      listContentPrograms: [
        { id: 'c1', document: { title: 'Weekly', state: 'active', missionId: 'm1' } },
        { id: 'c2', document: { title: 'Draft', state: 'draft', missionId: 'm1' } },
      ] as ContentProgram[],
      closeMission: accepted,
      listInitiativeAds: [
        { name: 'Spring', status: 'active' },
        { name: 'Winter', status: 'paused' },
      ] as InitiativeAd[],
      listSocialPosts: {
        timezone: null,
        posts: [
          socialPost({ id: 'p1', missionId: 'm1', status: 'scheduled' }),
          socialPost({ id: 'p2', status: 'scheduled' }),
          socialPost({ id: 'p3', missionId: 'm1', status: 'published' }),
        ],
      },
    },
  )
  const ask = async () => {
    await user.click(button('Close initiative'))
    await user.click(await screen.findByRole('menuitem', { name: 'Abandon…' }))
    return screen.findByRole('dialog', { name: 'Abandon initiative' })
  }
  const dialog = await ask()
  expect(dialog).toHaveTextContent('Its work stops here. This Build is cancelled with it: Import.')
  expect(dialog).toHaveTextContent('automations go on until you switch them off: Digest.')
  await waitFor(() => expect(dialog).toHaveTextContent('videos under way are paused: Dawn.'))
  await waitFor(() => expect(dialog).toHaveTextContent('content programs are paused: Weekly.'))
  await waitFor(() => expect(dialog).toHaveTextContent('until you pause them in Growth: Spring.'))
  await waitFor(() => expect(dialog).toHaveTextContent('cancel them in Growth: “The season opens.”.'))
  await user.click(within(dialog).getByRole('button', { name: 'Abandon initiative' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(called('closeMission')[0]?.input).toEqual({ sessionId: 'm1', requestId: expect.any(String) })
})

it('keeps the conversation on the screen when it can’t be read again', async () => {
  let broken = false
  const { queryClient } = await openRoom(
    {},
    {
      getMission: ({ sessionId }) => {
        if (broken) throw refusal('INTERNAL_SERVER_ERROR', 'The disk is full.')
        return missionRecord({ id: sessionId, messages: [missionMessage()] })
      },
    },
  )
  broken = true
  await act(() => queryClient.invalidateQueries())
  expect(await screen.findByText('The disk is full.')).toBeVisible()
  expect(await field()).toBeVisible()
})

it('keeps the words of a verdict while the founder looks at the readings for it', async () => {
  const resolve = async () => {
    await userEvent.click(button('Close initiative'))
    await userEvent.click(await screen.findByRole('menuitem', { name: 'Resolve…' }))
    return screen.findByRole('textbox', { name: 'Verdict summary' })
  }
  const { unmount } = await openRoom({})
  await userEvent.type(await resolve(), 'Few came back')
  const verdict = () => screen.getByRole('combobox', { name: 'Verdict' })
  await userEvent.click(verdict())
  await userEvent.click(screen.getByRole('option', { name: 'Not met' }))
  unmount()
  await openRoom({})
  expect(await resolve()).toHaveValue('Few came back')
  expect(verdict()).toHaveTextContent('Not met')
  await userEvent.clear(screen.getByRole('textbox', { name: 'Verdict summary' }))
  await userEvent.click(button('Keep observing'))
  await resolve()
  expect(verdict()).toHaveTextContent('Inconclusive')
})

it('leaves nothing of one initiative open in the next', async () => {
  await openRoom({ builds: [failedBuild] })
  const { click } = userEvent.setup({ pointerEventsCheck: 0 })
  await click(button('Close initiative'))
  await click(await screen.findByRole('menuitem', { name: 'Resolve…' }))
  await screen.findByRole('button', { name: 'Record verdict' })
  await click(button('Close initiative'))
  await click(await screen.findByRole('menuitem', { name: 'Abandon…' }))
  await screen.findByRole('dialog', { name: 'Abandon initiative' })
  await click(screen.getByRole('link', { name: 'Next', hidden: true }))
  await screen.findByRole('heading', { name: 'm2' })
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(screen.queryByRole('button', { name: 'Record verdict' })).toBeNull()
})

it('stops once, however often it is pressed, and sends nothing meanwhile', async () => {
  let answer = (_: { discarded: ReturnType<typeof queued>[] }) => {}
  const stopped = new Promise<{ discarded: ReturnType<typeof queued>[] }>(resolve => {
    answer = resolve
  })
  const { user, called } = await openRoom({ run: run('Running') }, { stopMission: () => stopped as never })
  await user.type(await field(), 'Wait')
  await user.dblClick(button('Stop'))
  await user.type(await field(), '{Control>}{Enter}{/Control}')
  await act(async () => answer({ discarded: [queued('a')] }))
  expect(await field()).toHaveValue('a\n\nWait')
  expect(called('stopMission')).toHaveLength(1)
  expect(called('steerMission')).toEqual([])
})

it.each([
  ['before the approval', 'review', 3, true],
  ['after it', 'approved', 3, true],
  ['never for one that stands as it was delivered', 'review', 2, false],
])('says that later corrections in the studio are not in the design: %s', async (_, status, head, says) => {
  const projects = vi.fn(async () => [{ id: 'set-a', headCheckpoint: head } as ProjectSummary])
  stubDesktop({ studio: { projects } })
  const result = {
    projectId: 'set-a',
    checkpoint: 2,
    artifactId: 'a1',
    versionId: 'v1',
    contentHash: 'h',
  }
  const delivered = { jobId: 'j1', title: 'Board', projectId: 'set-a', checkpoint: 2, initiativeId: 'm1' }
  await openRoom(
    { links: [missionLink({ ...design, metadata: { status, result } })] },
    { getInitiativeDesignScreens: [], listWorkspaceDesigns: [delivered] },
    '?review=design-j1',
  )
  const tile = await screen.findByRole('region', { name: /^Design review/ })
  await waitFor(() => expect(projects).toHaveBeenCalled())
  await act(async () => {})
  expect(within(tile).queryByRole('status') !== null).toBe(says)
})

it.each([
  ['the drawer', '?review=design-j1', '', () => screen.findByRole('region', { name: /^Design review/ })],
  [
    'the viewer, after words that stand there',
    '',
    'Lovely!\n\n',
    async () => {
      await userEvent.type(await field(), 'Lovely!')
      await userEvent.click(await screen.findByRole('button', { name: 'Review screens' }))
      return screen.findByRole('dialog', { name: /^Design screens/ })
    },
  ],
])('words the request for what was corrected in the studio, from %s', async (_, query, before, open) => {
  const head = { id: 'set-a', headCheckpoint: 3 } as ProjectSummary
  stubDesktop({ studio: { projects: async () => [head] } })
  const result = { projectId: 'set-a', checkpoint: 2, artifactId: 'a1', versionId: 'v1', contentHash: 'h' }
  const delivered = { jobId: 'j1', title: 'Board', projectId: 'set-a', checkpoint: 2, initiativeId: 'm1' }
  const shot = { id: 's', name: 'Home', image: '', imageDark: null, width: null, height: null }
  const { user, called } = await openRoom(
    { links: [missionLink({ ...design, metadata: { status: 'review', result } })] },
    { getInitiativeDesignScreens: [shot], listWorkspaceDesigns: [delivered] },
    query,
  )
  const press = await within(await open()).findByRole('button', { name: 'Write this request' })
  await user.click(press)
  const request =
    'Please ask for the design “Board” as it stands in the studio, with my changes there and no others.'
  await waitFor(async () => expect(await field()).toHaveFocus())
  expect(await field()).toHaveValue(before + request)
  expect(called('steerMission')).toEqual([])
})

it('counts a design that waits for review once, though the queue holds it too', async () => {
  const result = { projectId: 'p', checkpoint: 1, artifactId: 'a', versionId: 'v', contentHash: 'h' }
  const inReview = missionLink({ ...design, metadata: { status: 'review', result } })
  const waits = { kind: 'design', id: 'j1', jobId: 'j1', missionId: 'm1', missionTitle: 'm1', title: 'Board' }
  const { user } = await openRoom(
    { links: [inReview] },
    { listDecisionQueue: [{ ...waits, ...result, createdAt: '' }] as never, getInitiativeDesignScreens: [] },
  )
  await user.click(await screen.findByRole('button', { name: '1 need attention' }))
  const drawer = await screen.findByRole('dialog', { name: 'Needs attention' })
  expect(within(drawer).getAllByText('Board')).toHaveLength(1)
})

it('steers a Build once, however often it is pressed', async () => {
  const { user, called } = renderScreen(<BuildSteering buildId="b1" session={null} />, {
    steerMission: () => new Promise(() => {}) as never,
  })
  await user.type(screen.getByRole('textbox', { name: 'Message the Build' }), 'Faster')
  const send = button('Send')
  act(() => {
    send.click()
    send.click()
  })
  await waitFor(() => expect(called('steerMission')).toHaveLength(1))
})

it('shows the case, the leads and the pictures that belong to the initiative', async () => {
  const { user } = await openRoom({
    artifacts: [
      { id: 'l1', title: 'Tea house' },
      { id: 'c1', title: 'Cold tea' },
    ],
    links: [
      missionLink({ kind: 'support_case', ref: 'c1' }),
      missionLink({ kind: 'sales_record', ref: 'l1' }),
      missionLink({ kind: 'media', ref: 'p1', title: 'Tea pot', metadata: { mimeType: 'image/png' } }),
    ],
  })
  await user.click(button('Details'))
  await user.click(button('Artifacts'))
  expect(screen.getByRole('link', { name: /Tea house/ })).toHaveAttribute('href', '/sales/l1')
  expect(screen.getByRole('link', { name: /Cold tea/ })).toHaveAttribute('href', '/operations/cases/c1')
  expect(screen.getByAltText('Tea pot')).toBeVisible()
})
