/*
 * Checks the window's side of the studio over a stubbed desktop bridge: the shape checks on bridge
 * and snapshot, and the hooks for the snapshot, for generation and for live project files. The
 * hooks are driven from two ends, by settling the promises that stubbed methods return and by
 * pushing events on studio:onStream. The generation tests share the turn helper, which wires both
 * ends for the project set-a, and they wait until result.current is filled before they act on it.
 */
import { designRequestId, type GenerationResult, type StudioSnapshot } from '@shared/studio/generation.ts'
import { act, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { stubDesktop } from '../../../testing/desktop-stub.ts'
import { renderAccessor } from '../../../testing/render-screen.tsx'
import { bridge, REQUIRED_STUDIO_METHODS, requireStudioBridge } from './bridge.ts'
import { useGeneration } from './generation.ts'
import { requireStudioSnapshot, useSnapshot } from './snapshot.ts'
import { useWorkspaceLive } from './working-tree.ts'

/**
 * Revision and source are both null here; two of the refusal cases set just one of them, and such
 * a half-set pair counts as outdated.
 */
const THEME = {
  revision: null,
  source: null,
  fontFaces: [],
  codebases: [],
  run: { running: false, error: null },
}
const SNAPSHOT = { theme: THEME, projects: [], pages: {} }
const REQUEST = { projectId: 'set-a', instruction: 'A shop' }

/**
 * Hands out the resolver next to its promise, so that a test decides when a call is answered. The
 * executor runs at once, so settle is the real resolver by the time it is returned.
 */
const pending = <Value,>() => {
  let settle = (_: Value) => {}
  const promise = new Promise<Value>(resolve => {
    settle = resolve
  })
  return { promise, settle }
}

test('a bridge must offer every operation but the export', () => {
  // Pins the length of the list: whoever adds or drops a required method has to change this number
  // too.
  expect(REQUIRED_STUDIO_METHODS).toHaveLength(32)
  const whole = Object.fromEntries(REQUIRED_STUDIO_METHODS.map(name => [name, () => {}]))
  expect(requireStudioBridge(whole)).toBe(whole)
  // The key is still there, so a check for its presence would pass; the value has to be a
  // function.
  expect(() => requireStudioBridge({ ...whole, flow: undefined })).toThrow('outdated')
  expect(() => requireStudioBridge('text')).toThrow('outdated')
  delete window.desktop
  expect(bridge).toThrow('Studio preload bridge is unavailable.')
})

// What isn't a plain object at all is unavailable, and an object with a wrong part is outdated.
// The array for pages matters because typeof alone would take it for an object.
test.each([
  [null, 'unavailable'],
  [[], 'unavailable'],
  [{ ...SNAPSHOT, theme: { ...THEME, revision: 'r' } }, 'outdated'],
  [{ ...SNAPSHOT, theme: { ...THEME, source: {} } }, 'outdated'],
  [{ ...SNAPSHOT, projects: {} }, 'outdated'],
  [{ ...SNAPSHOT, pages: [] }, 'outdated'],
])('refuses the snapshot %j as %s', (value, word) => {
  expect(() => requireStudioSnapshot(value)).toThrow(`Studio snapshot is ${word}`)
})

test('a change during a read is read again, and the older answer is replaced', async () => {
  const answers = [pending<StudioSnapshot>(), pending<StudioSnapshot>()]
  // The mock records a call before it runs this body, so the first call finds a length of 1 and
  // takes answers[0], the second takes answers[1].
  const snapshot = vi.fn(() => answers[snapshot.mock.calls.length - 1]!.promise)
  stubDesktop({ studio: { snapshot } })
  const { result } = renderAccessor(() => useSnapshot())
  await waitFor(() => expect(snapshot).toHaveBeenCalledWith('northwind', null))
  // Asked for while the first read is still open, so it has to lead to a second read.
  act(() => void result.current.refresh())
  // The first answer is shown although a newer one is due, and models and settings, which the stub
  // leaves out, are filled in.
  answers[0]!.settle({ ...SNAPSHOT, model: 'old' } as unknown as StudioSnapshot)
  await waitFor(() =>
    expect(result.current.snapshot).toMatchObject({ model: 'old', models: [], settings: {} }),
  )
  answers[1]!.settle({ ...SNAPSHOT, model: 'new' } as unknown as StudioSnapshot)
  await waitFor(() => expect(result.current.snapshot?.model).toBe('new'))
  expect(snapshot).toHaveBeenCalledTimes(2)
})

/**
 * Renders the generation hook over a stub whose generate stays open until answer is settled. The
 * parameter is what cancelGeneration reports back; false serves the tests where no closing event
 * follows.
 */
function turn(cancelled = true) {
  const answer = pending<GenerationResult>()
  const generate = vi.fn((_: { requestId: string }) => answer.promise)
  const cancelGeneration = vi.fn(async (_: string) => cancelled)
  const { push } = stubDesktop({ studio: { generate, cancelGeneration } })
  const committed = vi.fn()
  const { result } = renderAccessor(() => useGeneration(committed, 'set-a'))
  // Pushed inside act, so that the state it changes is in place before the next line of the test.
  const tell = (event: object) => act(() => push('studio:onStream', { projectId: 'set-a', ...event }))
  return { answer, generate, cancelGeneration, committed, result, tell }
}

test('runs one turn at a time and tells once that it was accepted', async () => {
  const { answer, generate, committed, result, tell } = turn()
  await waitFor(() => expect(result.current).not.toBeNull())
  const accepted = vi.fn()
  let first: Promise<GenerationResult> | undefined
  act(() => {
    // The callback returns nothing, so act doesn't wait for the turn. Its promise is kept and
    // awaited once the answer is settled.
    first = result.current.run(REQUEST, accepted)
  })
  expect(result.current).toMatchObject({ busy: true, workspacePhase: 'planning' })
  // Refused at once and without reaching generate, even though it is for another project.
  expect(await result.current.run({ ...REQUEST, projectId: 'set-b' })).toEqual({
    ok: false,
    error: 'generation_already_running',
  })
  // The hook makes up the id itself, and the stream's events have to carry the same one, so it is
  // read from the call.
  const { requestId } = generate.mock.calls[0]![0]
  tell({ type: 'workspace-accepted', requestId })
  tell({ type: 'workspace-done', requestId, reviewStatus: 'passed' })
  await act(async () => {
    answer.settle({ ok: true })
    await first
  })
  // Both the stream and the settled answer report success, yet each callback is called once.
  expect(accepted).toHaveBeenCalledOnce()
  expect(committed).toHaveBeenCalledOnce()
  expect(generate).toHaveBeenCalledOnce()
  expect(result.current.busy).toBe(false)
})

test('shows a refused turn, and is free for the next', async () => {
  const { answer, result } = turn()
  await waitFor(() => expect(result.current).not.toBeNull())
  await act(async () => {
    const run = result.current.run(REQUEST)
    answer.settle({ ok: false, error: 'project_not_found' })
    await run
  })
  expect(result.current).toMatchObject({
    busy: false,
    error: 'project_not_found: The accepted canvas was left unchanged.',
  })
})

test('stops a turn that it only follows, and waits for its end', async () => {
  const { cancelGeneration, result, tell } = turn()
  await waitFor(() => expect(result.current).not.toBeNull())
  // Nothing was run from here: the hook learns of this turn from the stream, under an id it didn't
  // make.
  tell({ type: 'workspace-status', requestId: 'elsewhere', phase: 'editing', note: '' })
  let isFree = false
  act(() => void result.current.cancel().then(() => (isFree = true)))
  await waitFor(() => expect(cancelGeneration).toHaveBeenCalledWith('elsewhere'))
  // cancelGeneration has been called, but cancel resolves only after the stream has told the
  // turn's end.
  expect(isFree).toBe(false)
  tell({ type: 'workspace-error', requestId: 'elsewhere', stage: 'cancelled', message: 'Stopped' })
  await waitFor(() => expect(isFree).toBe(true))
  // The turn is over, so there is nothing left to stop and no second call goes out.
  await result.current.cancel()
  expect(cancelGeneration).toHaveBeenCalledOnce()
})

// The number is how many cancel calls are expected: 1 for an ordinary id, 0 for one made by
// designRequestId.
test.each([
  ['the founder’s own turn', 'elsewhere', 1],
  ['but not for an initiative’s design, which goes on afterwards', designRequestId('job'), 0],
])('makes room for the next turn by stopping %s', async (_, requestId, stopped) => {
  const { cancelGeneration, result, tell } = turn(false)
  await waitFor(() => expect(result.current).not.toBeNull())
  tell({ type: 'workspace-status', requestId, phase: 'editing', note: '' })
  await act(() => result.current.makeRoom())
  expect(cancelGeneration).toHaveBeenCalledTimes(stopped)
})

test('a followed turn that is gone leaves the project free', async () => {
  const { result, tell } = turn(false)
  await waitFor(() => expect(result.current).not.toBeNull())
  tell({ type: 'workspace-status', requestId: 'elsewhere', phase: 'editing', note: '' })
  // The studio answers false, so cancel ends without an event to wait for.
  await act(() => result.current.cancel())
  expect(result.current.busy).toBe(false)
})

test('hears of changes to the watched project alone', async () => {
  const watchProject = vi.fn(async () => {})
  const unwatchProject = vi.fn(async () => {})
  const { push } = stubDesktop({ studio: { watchProject, unwatchProject } })
  const changed = vi.fn()
  const { unmount } = renderAccessor(() => useWorkspaceLive(bridge, 'set-a', changed))
  await waitFor(() => expect(watchProject).toHaveBeenCalledWith('set-a'))
  // The other project's event goes first, so that a missing filter would show up as an extra call.
  push('studio:onStream', { type: 'workspace-live', projectId: 'set-b', paths: ['x'] })
  push('studio:onStream', { type: 'workspace-live', projectId: 'set-a', paths: ['y'] })
  // One call with one argument, which is the array of paths.
  expect(changed.mock.calls).toEqual([[['y']]])
  unmount()
  expect(unwatchProject).toHaveBeenCalledWith('set-a')
})
