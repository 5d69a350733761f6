import type { BuildSessionRecord, SessionCommands } from '@quorvane/api-server'
import { act, screen, waitFor } from '@testing-library/react'
import { Link } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import { type Answers, refusal } from '../../testing/api-stub.ts'
import { buildRecord, missionMessage, runPrompt } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Build } from './Build.tsx'

const FILE = new File(['x'], 'notes.md')
const field = () => screen.findByRole<HTMLTextAreaElement>('textbox', { name: 'Message' })
const button = (name: string | RegExp) => screen.getByRole('button', { name })

/** The upload route, answering when the test says so. */
function stubUpload() {
  let arrive = () => {}
  const fetch = vi.fn(
    (_url: string, { signal }: RequestInit) =>
      new Promise<Response>((resolve, reject) => {
        arrive = () => resolve(Response.json({ key: 'k', mimeType: 'text/markdown' }))
        signal?.addEventListener('abort', () => reject(signal.reason))
      }),
  )
  vi.stubGlobal('fetch', fetch)
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:1')
  vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
  return { fetch, arrive: () => arrive() }
}

beforeEach(() => {
  URL.createObjectURL ??= () => ''
  URL.revokeObjectURL ??= () => {}
})

async function openRoom(record: Partial<BuildSessionRecord> = {}, answers: Answers = {}) {
  const opened = renderScreen(
    <>
      <Link to="/build/b1">First</Link>
      <Link to="/build/b2">Next</Link>
      <Build />
    </>,
    {
      getBuildSession: ({ sessionId }) => buildRecord({ title: sessionId, ...record, id: sessionId }),
      listWorkItems: [],
      listDecisionQueue: [],
      steerMission: undefined as never,
      stopMission: { discarded: [{ id: 'q', content: 'Queued', createdAt: '' }] },
      uploadMedia: { id: 'media-1' } as never,
      listSessionCommands: {
        commands: ['clear', 'model'].map(name => ({
          name,
          description: '',
          argumentHint: null,
          source: 'quorvane',
        })),
        unavailable: null,
      },
      ...answers,
    },
    { route: '/build/b1', path: '/build/:sessionId' },
  )
  await field()
  return opened
}

const accepted = { steerMission: () => null as never }

it('says along with the founder’s words what they had picked of several questions', async () => {
  const questions = [
    { question: 'Where?', options: [{ label: 'Here' }] },
    { question: 'Who?', options: [{ label: 'Ada' }] },
  ]
  const asks = runPrompt({ kind: 'question', request: { input: { questions } } })
  const { user, called } = await openRoom({ runStatus: 'AwaitingInput', pendingPrompts: [asks] }, accepted)
  await user.click(button('Ada'))
  await user.type(await field(), 'In the harbour')
  await user.click(button('Steer'))
  await waitFor(() => expect(called('steerMission')).toHaveLength(1))
  expect(called('steerMission')[0]?.input).toMatchObject({ content: '> Who?\n\nAda\n\nIn the harbour' })
  await waitFor(() => expect(button('Ada')).toHaveAttribute('aria-pressed', 'false'))
})

it('says that words allow nothing, once they were sent in place of an answer', async () => {
  const { user, called } = await openRoom(
    { runStatus: 'AwaitingInput', pendingPrompts: [runPrompt()] },
    { ...accepted, answerRunPrompt: () => null as never },
  )
  await user.type(screen.getByRole('textbox', { name: /^Reason/ }), 'Not now')
  expect(screen.queryByText(/allows nothing/)).toBeNull()
  await user.type(await field(), 'yes ok')
  await user.click(button('Steer'))
  expect(await screen.findByText(/allows nothing/)).toBeVisible()
  await user.click(button('Deny'))
  expect(called('answerRunPrompt')[0]?.input).toMatchObject({ decision: 'deny', message: 'Not now' })
})

it('sends words and files, and empties the composer', async () => {
  const upload = stubUpload()
  const { user, called } = await openRoom({}, accepted)
  await user.type(await field(), ' Go on ')
  await user.upload(screen.getByLabelText('Attach files'), FILE)
  await user.click(button('Send'))
  upload.arrive()
  await waitFor(() => expect(called('steerMission')).toHaveLength(1))
  expect(called('steerMission')[0]?.input).toEqual({
    requestId: expect.any(String),
    sessionId: 'b1',
    content: 'Go on',
    mediaIds: ['media-1'],
  })
  await waitFor(async () => expect(await field()).toHaveValue(''))
  expect(screen.queryByText('notes.md')).toBeNull()
})

it('keeps files with their words while the founder looks elsewhere, until they are sent', async () => {
  const upload = stubUpload()
  let deliver = () => {}
  const steerMission = () => new Promise<never>(resolve => (deliver = () => resolve(null as never)))
  const { user, called } = await openRoom({}, { steerMission })
  const look = async (name: string) => {
    await user.click(screen.getByRole('link', { name }))
    await screen.findByRole('heading', { name: name === 'First' ? 'b1' : 'b2' })
    await field()
  }
  await user.type(await field(), 'Go on')
  await user.upload(screen.getByLabelText('Attach files'), FILE)
  await look('Next')
  expect(screen.queryByText('notes.md')).toBeNull()
  await look('First')
  expect(screen.getByText('notes.md')).toBeVisible()

  await user.click(button('Send'))
  upload.arrive()
  await waitFor(() => expect(called('steerMission')).toHaveLength(1))
  await look('Next')
  await look('First')
  deliver()
  await waitFor(async () => expect(await field()).toHaveValue(''))
  expect(screen.queryByText('notes.md')).toBeNull()
})

it('sends nothing more once it was stopped during an upload, and keeps words and files', async () => {
  const upload = stubUpload()
  const { user, called } = await openRoom({ runStatus: 'Running' }, accepted)
  await user.type(await field(), 'Go on')
  await user.upload(screen.getByLabelText('Attach files'), FILE)
  await user.click(button('Steer'))
  await waitFor(() => expect(upload.fetch).toHaveBeenCalled())
  await user.click(button('Stop'))
  upload.arrive()
  await waitFor(() => expect(called('stopMission')).toHaveLength(1))
  await waitFor(async () => expect(await field()).toBeEnabled())
  expect(called('steerMission')).toHaveLength(0)
  // What no turn had taken comes back in front of it.
  expect(await field()).toHaveValue('Queued\n\nGo on')
  expect(screen.getByText('notes.md')).toBeVisible()
  expect(screen.queryByRole('alert')).toBeNull()
})

it('keeps words and files when the server refuses them, and says why', async () => {
  stubUpload()
  const { user } = await openRoom(
    {},
    {
      steerMission: () => {
        throw refusal('CONFLICT', 'This Build was deleted.')
      },
    },
  )
  await user.type(await field(), 'Go on')
  await user.click(button('Send'))
  expect(await screen.findByRole('alert')).toHaveTextContent('This Build was deleted.')
  expect(await field()).toHaveValue('Go on')
})

it('asks before it goes on without what lies on another computer, and says the same again here', async () => {
  let isMoved = false
  const question = 'What it changed lies on another computer. Continue on this one without it?'
  const { user, called } = await openRoom(
    { messages: [missionMessage({ content: 'Add a price' })], runFailure: { message: 'Away.', at: null } },
    {
      steerMission: () => {
        if (!isMoved) throw refusal('PRECONDITION_FAILED', question, 'SESSION_CAN_CONTINUE_ON_MAC')
        return null as never
      },
      switchSessionDevice: () => {
        isMoved = true
        return null as never
      },
    },
  )
  await user.type(await field(), 'Later')
  await user.click(button('Send again'))
  expect(await screen.findByText(question)).toBeVisible()
  await user.click(button('Continue on this Mac'))
  await waitFor(() => expect(called('steerMission')).toHaveLength(2))
  expect(called('switchSessionDevice')[0]?.input).toEqual({ sessionId: 'b1', device: 'desktop' })
  expect(called('steerMission')[1]?.input).toMatchObject({ content: 'Add a price' })
  await waitFor(() => expect(screen.queryByText(question)).toBeNull())
  expect(await field()).toHaveValue('Later')
})

it('runs its own commands instead of sending them', async () => {
  const { user, called } = await openRoom({}, { ...accepted, updateBuildSession: () => null as never })
  await user.type(await field(), '/model claude-sonnet-5-5')
  await user.click(button('Send'))
  expect(await screen.findByText('model → claude-sonnet-5-5 (applies next turn)')).toBeVisible()
  expect(called('updateBuildSession')[0]?.input).toEqual({ sessionId: 'b1', model: 'claude-sonnet-5-5' })
  expect(called('steerMission')).toHaveLength(0)
  await waitFor(async () => expect(await field()).toHaveValue(''))
})

it.each(['Stop', 'another Build'])('runs no command whose list comes after %s', async what => {
  let list = (_: SessionCommands) => {}
  const { user, called } = await openRoom(
    {},
    {
      listSessionCommands: () => new Promise<SessionCommands>(resolve => (list = resolve)) as never,
      stopMission: { discarded: [] },
      runSessionCommand: () => null as never,
    },
  )
  await user.type(await field(), '/review')
  await user.click(button('Send'))
  await user.click(what === 'Stop' ? button('Stop') : screen.getByRole('link', { name: 'Next' }))
  // Nobody waits for the device any more.
  await waitFor(async () => expect(await field()).toBeEnabled())
  const review = { name: 'review', description: '', argumentHint: null, source: 'agent' }
  await act(async () => list({ commands: [review], unavailable: null }))
  expect(called('runSessionCommand')).toEqual([])
  expect(screen.queryByRole('alert')).toBeNull()
  if (what === 'Stop') expect(await field()).toHaveValue('/review')
})

it('shows nothing of one Build over the next', async () => {
  let refuse = () => {}
  const { user } = await openRoom(
    { queued: [{ id: 'q1', content: 'In euros', createdAt: '' }] },
    {
      updateBuildSession: () => {
        throw refusal('CONFLICT', 'A turn has just begun.')
      },
      withdrawMissionMessage: () =>
        new Promise<never>((_, reject) => {
          refuse = () => reject(refusal('CONFLICT', 'It was heard already.'))
        }),
    },
  )
  await user.click(button('Build settings'))
  await user.click(button('Mark complete'))
  expect(await screen.findByText('A turn has just begun.')).toBeVisible()
  await user.keyboard('{Escape}')
  await user.click(button('Remove'))
  await user.click(screen.getByRole('link', { name: 'Next' }))
  await screen.findByRole('heading', { name: 'b2' })
  await act(async () => refuse())
  expect(screen.queryByRole('alert')).toBeNull()
})

it('shows what a Build that has not begun was told, and takes it back', async () => {
  const { user, called } = await openRoom(
    { queued: [{ id: 'q1', content: 'In euros', createdAt: '' }] },
    { withdrawMissionMessage: () => null as never },
  )
  expect(screen.getByRole('list', { name: 'Queued messages' })).toHaveTextContent('In euros')
  expect(screen.getByText('The first turn has not begun yet.')).toBeVisible()
  await user.click(button('Remove'))
  expect(called('withdrawMissionMessage')[0]?.input).toEqual({ sessionId: 'b1', messageId: 'q1' })
})

it('can stop a turn that asks the founder something', async () => {
  const { user, called } = await openRoom({ runStatus: 'AwaitingInput', pendingPrompts: [runPrompt()] })
  await user.click(button('Stop'))
  await waitFor(() => expect(called('stopMission')).toHaveLength(1))
})

it('says the founder’s last words again after a failed turn', async () => {
  const said = (content: string, id: string) =>
    missionMessage({ id, content, createdAt: `2026-03-02T12:0${id}:00.000Z` })
  const { user, called } = await openRoom(
    {
      runStatus: 'Failed',
      runFailure: { message: ' ', at: null },
      messages: [said('First', '1'), said('Second ', '2'), said(' ', '3')],
    },
    accepted,
  )
  expect(screen.getByRole('alert')).toHaveTextContent('The turn stopped before finishing.')
  await user.click(button('Send again'))
  await waitFor(() => expect(called('steerMission')[0]?.input).toMatchObject({ content: 'Second' }))
})

it('offers another folder to a Build whose own is gone', async () => {
  const { user, called } = await openRoom(
    { runStatus: 'Failed', runFailure: { message: 'No longer there.', at: null, needsFolder: true } },
    {
      getWorkspace: { workingDirectories: ['/code/new'] } as never,
      setInitiativeWorkingFolder: () => null as never,
    },
  )
  await user.click(await screen.findByRole('combobox', { name: 'Working folder' }))
  await user.click(await screen.findByRole('option', { name: /new/ }))
  await waitFor(() =>
    expect(called('setInitiativeWorkingFolder')[0]?.input).toEqual({
      sessionId: 'b1',
      workingDirectory: '/code/new',
    }),
  )
})

it('answers its prompts, and offers no completion while a turn runs', async () => {
  const { user, called } = await openRoom(
    { runStatus: 'Running', pendingPrompts: [runPrompt()] },
    { answerRunPrompt: () => null as never },
  )
  expect(await field()).toHaveAttribute('placeholder', 'Answer the prompt above to continue')
  await user.click(button('Allow once'))
  expect(called('answerRunPrompt')[0]?.input).toEqual({ id: 'prompt-1', decision: 'allow' })
  // Its buttons are gone, and the founder goes on writing.
  await waitFor(async () => expect(await field()).toHaveFocus())
  await user.click(button('Build settings'))
  expect(button('Mark complete')).toBeDisabled()
})

it('is accepted beside the words that ask for a review', async () => {
  const { user, called } = await openRoom(
    { status: 'READY_FOR_REVIEW', runStatus: 'Completed' },
    { updateBuildSession: () => null as never },
  )
  await user.click(button('Mark complete'))
  expect(called('updateBuildSession')[0]?.input).toEqual({ sessionId: 'b1', completed: true })
  await user.click(button('Build settings'))
  expect(screen.getAllByRole('button', { name: 'Mark complete' })).toHaveLength(1)
})

it('keeps the room and what was typed while the server can’t be read', async () => {
  let reachable = true
  const { user, stream } = await openRoom(
    {},
    {
      getBuildSession: () => {
        if (!reachable) throw refusal('INTERNAL_SERVER_ERROR', 'Something went wrong.')
        return buildRecord()
      },
    },
  )
  await user.type(await field(), 'Half a thought')
  reachable = false
  stream('onMissionUpdate').emit({})
  expect(await screen.findByRole('alert')).toHaveTextContent('Something went wrong.')
  expect(await field()).toHaveValue('Half a thought')
})

it('says when there is no such Build', async () => {
  renderScreen(
    <Build />,
    {
      getBuildSession: () => {
        throw refusal('NOT_FOUND', 'This conversation was not found.')
      },
    },
    { route: '/build/b1', path: '/build/:sessionId' },
  )
  expect(await screen.findByText('Build not found')).toBeVisible()
})
