import { fireEvent, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { READY_RUNTIMES } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { SessionComposer, type SessionComposerProps } from './SessionComposer.tsx'

beforeEach(() => {
  URL.createObjectURL ??= () => ''
  URL.revokeObjectURL ??= () => {}
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:1')
  vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
})

function open(props: Partial<SessionComposerProps>, runtimes = READY_RUNTIMES) {
  const onStart = vi.fn<SessionComposerProps['onStart']>(async () => {})
  const opened = renderScreen(
    <SessionComposer kind="build" starting={false} onStart={onStart} {...props} />,
    {
      getNativeRuntimes: runtimes,
      uploadMedia: { id: 'media-1' } as never,
    },
  )
  vi.stubGlobal('fetch', async () => Response.json({ key: 'k', mimeType: 'text/plain' }))
  const field = screen.getByRole('textbox')
  const file = new File(['x'], 'notes.md')
  const attach = () => fireEvent.drop(field, { dataTransfer: { types: ['Files'], files: [file] } })
  return { ...opened, onStart, field, attach }
}
const start = () => screen.getByRole('button', { name: /^Start/ })
const settled = async (enabled: boolean) =>
  enabled
    ? waitFor(() => expect(start()).toBeEnabled())
    : waitFor(() => expect(screen.queryByText(/^Checking/)).toBeNull()).then(() =>
        expect(start()).toBeDisabled(),
      )

it('hands over what was chosen, and clears itself', async () => {
  const { user, field, onStart, attach } = open({ workingDirectories: ['/code/shop', '/code/api'] })
  await user.type(field, ' One step ')
  attach()
  await settled(true)
  await user.click(screen.getByRole('button', { name: /^Model/ }))
  await user.click(screen.getByRole('menuitemradio', { name: 'Sonnet 5.5' }))
  await user.click(start())
  await waitFor(() => expect(onStart).toHaveBeenCalledOnce())
  expect(onStart.mock.calls[0]![0]).toEqual({
    engine: 'claude',
    model: 'claude-sonnet-5-5',
    objective: 'One step',
    mediaIds: ['media-1'],
    workingDirectory: '/code/shop',
  })
  await waitFor(() => expect(field).toHaveValue(''))
  expect(screen.queryByText('notes.md')).toBeNull()
})

it.each<[SessionComposerProps['kind'], boolean]>([
  ['build', true],
  ['initiative', true],
  ['discussion', false],
])('a new %s from files alone: %s', async (kind, can) => {
  const { user, field, attach, onStart } = open({ kind, workingDirectories: ['/code'] })
  await settled(false)
  attach()
  await settled(can)
  await user.click(field)
  await user.keyboard('{Control>}{Enter}{/Control}')
  if (!can) return expect(onStart).not.toHaveBeenCalled()
  await waitFor(() => expect(onStart.mock.calls[0]?.[0].objective).toBe('(files attached)'))
})

it('wants a folder for a Build, from the system’s dialog if need be', async () => {
  const { user, field } = open({ onPickDirectory: async () => '/code/new' })
  await user.type(field, 'Go')
  await settled(false)
  expect(screen.getByText('Choose a folder first.')).toBeVisible()
  await user.click(screen.getByRole('combobox', { name: 'Working folder' }))
  await user.click(screen.getByRole('option', { name: 'Choose on this Mac…' }))
  await settled(true)
  expect(screen.queryByText('Choose a folder first.')).toBeNull()
  expect(screen.getByRole('combobox', { name: 'Working folder' })).toHaveTextContent('new')
})

it('takes a folder by its path in a plain browser, which can open no dialog', async () => {
  delete window.desktop
  const { user, field, onStart } = open({ onPickDirectory: async () => '/code/new' })
  await user.type(field, 'Go')
  await user.click(screen.getByRole('combobox', { name: 'Working folder' }))
  await user.click(screen.getByRole('option', { name: 'Enter a path…' }))
  const path = screen.getByRole('textbox', { name: 'Folder' })
  await user.type(path, 'shop')
  expect(screen.getByRole('button', { name: 'Choose' })).toBeDisabled()
  await user.clear(path)
  await user.type(path, ' /code/shop {Enter}')
  expect(onStart).not.toHaveBeenCalled()
  await user.click(start())
  expect(onStart.mock.calls[0]![0].workingDirectory).toBe('/code/shop')
})

it.each<[string, (form: ReturnType<typeof open>) => unknown, string]>([
  ['that words wait for', ({ user, field }) => user.type(field, 'Go'), 'api'],
  ['that a file waits for', ({ attach }) => attach(), 'api'],
  ['that nothing waits for', ({ user, field }) => user.type(field, ' '), 'shop'],
])('comes back with the folder %s', async (_, fill, folder) => {
  const props = { workingDirectories: ['/code/shop', '/code/api'] }
  const form = open(props)
  await settled(false)
  await fill(form)
  await form.user.click(screen.getByRole('combobox', { name: 'Working folder' }))
  await form.user.click(screen.getByRole('option', { name: /^api/ }))
  form.unmount()
  open(props)
  await settled(folder === 'api')
  expect(screen.getByRole('combobox', { name: 'Working folder' })).toHaveTextContent(folder)
})

it('waits for the agent’s tool, and says what to do', async () => {
  const { user, field, onStart } = open(
    { workingDirectories: ['/code'] },
    { ...READY_RUNTIMES, claude: false },
  )
  await user.type(field, 'Go{Control>}{Enter}{/Control}')
  expect(await screen.findByText('Sign in to Claude Code on your Mac, then retry.')).toBeVisible()
  expect(start()).toBeDisabled()
  expect(onStart).not.toHaveBeenCalled()
})

it('leads to how a missing agent tool is installed', async () => {
  const missing = { state: 'missing' as const, detail: 'Claude Code is not installed yet.' }
  open({}, { ...READY_RUNTIMES, claude: false, probes: { claude: missing } })
  expect(await screen.findByText(missing.detail)).toBeVisible()
  expect(screen.getByRole('link', { name: 'How to install' })).toHaveAttribute('href', '/connect')
})

it('keeps everything when the start is refused, and says why', async () => {
  const onStart = async () => Promise.reject(new Error('Name the discussion.'))
  const { user, field, attach } = open({ kind: 'discussion', onStart })
  await user.type(field, 'An idea')
  attach()
  await settled(true)
  await user.click(start())
  expect(await screen.findByRole('alert')).toHaveTextContent('Name the discussion.')
  expect(field).toHaveValue('An idea')
  expect(screen.getByText('notes.md')).toBeVisible()
})

it.each([
  ['waited', true],
  ['pressed a way to a screen that still loads', false],
])('opens what was started for a founder who %s: %s', async (_, waits) => {
  const { user, field, onStart } = open({ kind: 'discussion' })
  onStart.mockReturnValue(new Promise(() => {}))
  await user.type(field, 'An idea')
  await settled(true)
  await user.click(start())
  if (!waits) window.location.hash += '/elsewhere'
  const [, isCurrent] = onStart.mock.lastCall!
  expect(isCurrent()).toBe(waits)
})

it('starts the caller’s text as often as it is asked to', async () => {
  const { user, field, onStart } = open({
    readOnlyObjective: true,
    initialObjective: 'The brief',
    draftId: 'brief-1',
    workingDirectories: ['/code'],
  })
  for (const times of [1, 2]) {
    await settled(true)
    await user.click(start())
    await waitFor(() => expect(onStart).toHaveBeenCalledTimes(times))
    expect(onStart.mock.lastCall?.[0].objective).toBe('The brief')
    expect(field).toHaveValue('The brief')
  }
})

it('takes no file where the text is the caller’s', async () => {
  const { field, attach } = open({ readOnlyObjective: true, initialObjective: 'The brief' })
  await waitFor(() => expect(field).toHaveValue('The brief'))
  attach()
  expect(screen.queryByText('notes.md')).toBeNull()
  expect(screen.queryByRole('button', { name: '+ Attach' })).toBeNull()
})
