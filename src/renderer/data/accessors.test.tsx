import { act, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useWorkspace } from '../lib/workspace.tsx'
import { useCommandCenterStatus } from '../shell/command-center.data.ts'
import { refusal } from '../testing/api-stub.ts'
import { actionRecord, missionMessage, missionRecord, missionSummary, runPrompt } from '../testing/records.ts'
import { renderAccessor } from '../testing/render-screen.tsx'
import { useAutomations } from './automations.data.ts'
import { useBuildActions } from './builds.data.ts'
import { useUpsertCompanyDoc } from './company-docs.data.ts'
import { useDecisionQueue } from './decisions.data.ts'
import { useMission, useMissionActions } from './initiatives.data.ts'
import { useNativeRuntimes } from './runtimes.data.ts'
import { useSessionCommands } from './session-commands.data.ts'
import { useWorkspaceActions } from './workspaces.data.ts'

const queue = [
  actionRecord({ id: 'a', actionHash: 'hash-a' }),
  { kind: 'prompt' as const, prompt: runPrompt() },
  actionRecord({ id: 'b', actionHash: 'hash-b' }),
]

async function openQueue(decideAction: () => never | { status: string }) {
  const opened = renderAccessor(useDecisionQueue, {
    listDecisionQueue: queue,
    decideAction: decideAction as never,
  })
  await waitFor(() => expect(opened.result.current.loading).toBe(false))
  return { ...opened, pending: () => opened.result.current.pending.map(item => item.id) }
}

it('takes a decision back when it is refused, with the reason', async () => {
  const { result, pending, called } = await openQueue(() => {
    throw refusal('PRECONDITION_FAILED', 'The proposal has changed.')
  })
  expect(result.current.prompts).toHaveLength(1)
  act(() => result.current.approve('a'))
  expect(pending()).toEqual(['b'])
  await waitFor(() => expect(result.current.error).toBe('The proposal has changed.'))
  expect(pending()).toEqual(['a', 'b'])
  await waitFor(() => expect(called('listDecisionQueue')).toHaveLength(2))
})

it('sends the hash of the card that was shown, and reasons only where there are some', async () => {
  const { result, called } = await openQueue(() => ({ status: 'ok' }))
  act(() => {
    result.current.approve('a')
    result.current.approve('b', 'hash-on-the-card')
    result.current.reject('a')
    result.current.revise('b', 'Shorter')
  })
  await waitFor(() => expect(called('decideAction')).toHaveLength(4))
  expect(called('decideAction').map(call => call.input)).toEqual([
    { actionId: 'a', decision: 'approve', expectedActionHash: 'hash-a' },
    { actionId: 'b', decision: 'approve', expectedActionHash: 'hash-on-the-card' },
    { actionId: 'a', decision: 'reject' },
    { actionId: 'b', decision: 'revise', reason: 'Shorter' },
  ])
})

it('doesn’t trouble the founder with a switch whose answer alone got lost', async () => {
  let tries = 0
  const { result, called } = renderAccessor(useAutomations, {
    listAutomations: { automations: [] } as never,
    setAutomationEnabled: () => {
      if (++tries === 1) throw new Error('Lost')
      return {} as never
    },
  })
  await act(() => result.current.setEnabled('a', true))
  expect(called('setAutomationEnabled').map(({ input }) => input)).toMatchObject([
    { id: 'a', enabled: true },
    { id: 'a', enabled: true },
  ])
})

it('keeps what was put off out of every queue of this window', async () => {
  const first = await openQueue(() => ({ status: 'ok' }))
  act(() => first.result.current.later('a'))
  expect(first.pending()).toEqual(['b'])
  const second = await openQueue(() => ({ status: 'ok' }))
  expect(second.pending()).toEqual(['b'])
  expect(second.result.current.all).toHaveLength(2)
})

it('counts what moves, without the conversations that are no initiatives', async () => {
  const board = [
    missionSummary(),
    missionSummary({ id: '2', stage: 'Proposed' }),
    missionSummary({ id: '3', surface: 'company_discussion' }),
  ]
  const { result } = renderAccessor(useCommandCenterStatus, {
    listMissionBoard: board,
    listDecisionQueue: queue,
  })
  await waitFor(() => expect(result.current).toEqual({ missionsInMotion: 1, pendingApprovals: 2 }))
})

it('shows the founder’s message at once, until the server’s copy replaces it', async () => {
  const record = missionRecord()
  let deliver = () => {}
  const opened = renderAccessor(() => ({ ...useMission('mission-1'), ...useMissionActions() }), {
    getMission: () => record,
    steerMission: () =>
      new Promise(resolve => {
        deliver = () => {
          record.messages = [missionMessage({ content: 'Go on' })]
          resolve(undefined as never)
        }
      }),
  })
  const { result, stream, called } = opened
  await waitFor(() => expect(result.current.mission).not.toBeNull())
  let sent: Promise<void> | undefined
  act(() => {
    sent = result.current.send('mission-1', 'Go on')
  })
  await waitFor(() =>
    expect(result.current.mission?.graph).toMatchObject([
      { title: 'Go on', label: 'FOUNDER', pending: true },
    ]),
  )
  // The agent goes on working: a read that the message has not reached yet.
  act(() => stream('onMissionUpdate').emit({}))
  await waitFor(() => expect(called('getMission')).toHaveLength(2))
  await act(async () => {})
  expect(result.current.mission?.graph).toMatchObject([{ title: 'Go on', pending: true }])
  deliver()
  await act(async () => sent)
  await waitFor(() => expect(result.current.mission?.graph).toMatchObject([{ id: 'message-1' }]))
  expect(result.current.mission?.graph[0]).not.toHaveProperty('pending')
})

it('hands the discarded messages back when a conversation is stopped', async () => {
  const discarded = [{ id: 'q1', content: 'one', createdAt: '2026-03-02T12:00:00.000Z' }]
  const initiative = renderAccessor(useMissionActions, { stopMission: { discarded } as never })
  await act(async () => expect(await initiative.result.current.stop('m')).toEqual(discarded))
  const build = renderAccessor(useBuildActions, { stopMission: { discarded } as never })
  await act(async () => expect(await build.result.current.stop('m')).toEqual(discarded))
})

it('says where to type a folder when there is no picker', async () => {
  delete window.desktop
  const { result } = renderAccessor(useMissionActions)
  await expect(result.current.pickDirectory()).rejects.toThrow(/^Enter a folder path/)
})

it('versions the document of exactly the same title', async () => {
  const opened = renderAccessor(() => ({ file: useUpsertCompanyDoc(), workspace: useWorkspace() }), {
    listWorkspaceArtifacts: [{ id: 'doc-1', title: 'Design rules' }] as never,
    updateArtifact: {} as never,
    createArtifact: {} as never,
  })
  const { result, called } = opened
  await waitFor(() => expect(result.current.workspace).not.toBeNull())
  await act(() => result.current.file('Design rules', 'new', ['design']))
  await act(() => result.current.file('design rules', 'new', ['design']))
  expect(called('updateArtifact').map(call => call.input)).toEqual([
    { artifactId: 'doc-1', content: 'new', tags: ['design'], requestId: expect.any(String) },
  ])
  expect(called('createArtifact')).toHaveLength(1)
  expect(called('listWorkspaceArtifacts')).toHaveLength(2)
})

it('asks for a device every 3 seconds, only while there is none', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const runtimes = {
    probes: null,
    default: null,
    executionDevice: null,
    claude: false,
    codex: false,
    deepseek: false,
  }
  let availability: 'offline' | 'online' = 'offline'
  const { called } = renderAccessor(useNativeRuntimes, {
    getNativeRuntimes: () => ({ ...runtimes, availability }),
  })
  await waitFor(() => expect(called('getNativeRuntimes')).toHaveLength(1))
  await act(() => vi.advanceTimersByTimeAsync(3_100))
  expect(called('getNativeRuntimes')).toHaveLength(2)
  availability = 'online'
  await act(() => vi.advanceTimersByTimeAsync(3_100))
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  expect(called('getNativeRuntimes')).toHaveLength(3)
})

it('asks again for a slash list that could not be read, not for a good one', async () => {
  let unavailable: string | null = 'No device is connected.'
  const { result, called } = renderAccessor(() => useSessionCommands('s1', false), {
    listSessionCommands: () => ({ commands: [], unavailable }),
  })
  const load = () => act(() => result.current.load())
  expect(called('listSessionCommands')).toHaveLength(0)
  expect(await load()).toEqual({ items: [], unavailable })
  unavailable = null
  await load()
  await load()
  expect(called('listSessionCommands')).toHaveLength(2)
})

it('gives a new workspace once the list shows it', async () => {
  const { result, called } = renderAccessor(useWorkspaceActions, {
    createWorkspace: { slug: 'new' } as never,
  })
  await waitFor(() => expect(called('listWorkspaces')).toHaveLength(1))
  await act(async () => expect(await result.current.create('New')).toEqual({ slug: 'new' }))
  expect(called('listWorkspaces')).toHaveLength(2)
  expect(called('createWorkspace')[0]?.input).toEqual({
    requestId: expect.any(String),
    name: 'New',
    timezone: expect.any(String),
  })
})
