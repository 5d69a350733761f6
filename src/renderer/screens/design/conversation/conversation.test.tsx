import type { DesktopBridge } from '@shared/bridge.ts'
import type { GenerationResult } from '@shared/studio/generation.ts'
import type { ConversationMessage, ProjectSummary, WorkspacePageEntry } from '@shared/studio/project.ts'
import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { type Answers, refusal } from '../../../testing/api-stub.ts'
import { showInSight } from '../../../testing/in-sight.ts'
import { pageEntry, READY_RUNTIMES } from '../../../testing/records.ts'
import { COMPANY, openDesign, projectNamed } from '../testing.tsx'

const message = (id: string, more: Partial<ConversationMessage>): ConversationMessage => ({
  id,
  role: 'assistant',
  content: '',
  createdAt: '2026-01-01T10:00:00.000Z',
  ...more,
})

function open({
  messages = [],
  draft = null,
  answers = {},
  pages = [],
  studio = {},
}: {
  messages?: ConversationMessage[]
  draft?: ProjectSummary['draft']
  answers?: Answers
  pages?: WorkspacePageEntry[]
  studio?: Partial<DesktopBridge['studio']>
} = {}) {
  let settle = (_: GenerationResult) => {}
  const generate = vi.fn(
    (_: { requestId: string }) =>
      new Promise<GenerationResult>(resolve => {
        settle = resolve
      }),
  )
  const cancelGeneration = vi.fn(async () => {
    settle({ ok: false, error: 'cancelled' })
    return true
  })
  const shown = openDesign({
    snapshot: { projects: [projectNamed('set-a', { draft })], pages: { 'set-a': pages } },
    studio: { conversation: async () => messages, generate, cancelGeneration, ...studio },
    answers,
  })
  const tell = (type: string) => {
    const { requestId } = generate.mock.lastCall![0]
    act(() => shown.push('studio:onStream', { type, projectId: 'set-a', requestId }))
  }
  return {
    ...shown,
    generate,
    cancelGeneration,
    tell,
    settle: (result: GenerationResult) => settle(result),
  }
}

const box = () => screen.findByRole('textbox', { name: 'Message' })

test('sends a turn with the company’s design, keeps what is typed meanwhile, and steers', async () => {
  const { user, generate, cancelGeneration, tell } = open()
  await user.type(await box(), 'A shop')
  await user.upload(screen.getByLabelText('Attach files'), new File(['x'], 'a.png', { type: 'image/png' }))
  await screen.findByRole('button', { name: 'Remove a.png' })
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(generate).toHaveBeenCalledOnce())
  expect(generate.mock.lastCall![0]).toMatchObject({
    projectId: 'set-a',
    instruction: 'A shop',
    model: 'codex:gpt-6.2-sol',
    reasoningEffort: 'low',
    companyDesignContext: COMPANY.design,
    attachments: [{ name: 'a.png' }],
  })
  await user.type(await box(), ' in blue')
  tell('workspace-accepted')
  expect(await box()).toHaveValue('A shop in blue')
  expect(screen.queryByRole('button', { name: 'Remove a.png' })).toBeNull()

  await user.click(screen.getByRole('button', { name: 'Steer' }))
  await waitFor(() => expect(generate).toHaveBeenCalledTimes(2))
  expect(cancelGeneration).toHaveBeenCalledOnce()
  tell('workspace-accepted')
  await waitFor(async () => expect(await box()).toHaveValue(''))
  await user.click(screen.getByRole('button', { name: 'Stop' }))
  expect(await screen.findByText('The update was stopped. Retry to continue.')).toBeVisible()
  await user.type(await box(), 'Only the menu')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(generate).toHaveBeenCalledTimes(3))
  expect(generate.mock.calls.map(([request]) => 'steers' in request)).toEqual([false, true, false])
})

test.each([
  ['the first page comes', [], [pageEntry('Home')], 'Home', 1],
  [
    'the blank page receives its screens',
    [pageEntry('page:shop')],
    [pageEntry('Home'), pageEntry('Cart', { page: { id: 'shop', name: 'Shop' } })],
    'Shop',
    1,
  ],
  ['the page goes', [pageEntry('Cart')], [pageEntry('Home')], 'Home', 0],
])('a turn in preparation when %s', async (_, before, after, next, sent) => {
  let answer = (_: typeof COMPANY) => {}
  const getStudioCompanyContext = vi.fn(() => new Promise<typeof COMPANY>(resolve => (answer = resolve)))
  const { user, generate, snapshot, push } = open({ answers: { getStudioCompanyContext }, pages: before })
  await user.type(await box(), 'In blue')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(getStudioCompanyContext).toHaveBeenCalled())
  snapshot.pages = { 'set-a': after }
  act(() => push('studio:onStream', { type: 'workspace-live', projectId: 'set-a', paths: ['a.tsx'] }))
  await screen.findByPlaceholderText(`Describe a change to ${next}`)
  await act(async () => answer(COMPANY))
  await waitFor(() => expect(screen.getByRole('button', { name: sent ? 'Steer' : 'Send' })).toBeEnabled())
  expect(generate).toHaveBeenCalledTimes(sent)
  expect(await box()).toHaveValue('In blue')
})

test('says which screen is framed on the canvas, until that is let go', async () => {
  const { user, generate } = open({ pages: [pageEntry('Home'), pageEntry('Cart')] })
  const board = await screen.findByRole('group', { name: /^Board/ })
  const cart = screen.getByRole('figure', { name: 'Cart' })
  const clientX = Number.parseFloat(cart.style.left) + 1
  const clientY = Number.parseFloat(cart.style.top) + 1
  fireEvent.pointerDown(cart, { pointerId: 1, button: 0 })
  fireEvent.pointerUp(board, { pointerId: 1, clientX, clientY })
  await user.type(await box(), 'A smaller photo here')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(generate.mock.lastCall?.[0]).toMatchObject({ activeScreenId: 'Cart' }))
  fireEvent.keyDown(board, { key: 'Escape' })
  await user.type(await box(), 'Everywhere')
  await user.click(screen.getByRole('button', { name: 'Steer' }))
  await waitFor(() => expect(generate).toHaveBeenCalledTimes(2))
  expect(generate.mock.lastCall![0]).not.toHaveProperty('activeScreenId')
})

test('a company that can’t be read sends nothing and keeps the words', async () => {
  const { user, generate } = open({
    answers: {
      getStudioCompanyContext: () => {
        throw refusal('INTERNAL_SERVER_ERROR', 'The server is away.')
      },
    },
  })
  await user.type(await box(), 'A shop')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  expect(await screen.findByText(/Could not prepare design turn: The server is away/)).toBeVisible()
  expect(await box()).toHaveValue('A shop')
  expect(generate).not.toHaveBeenCalled()
})

test('offers a kept draft’s instruction again', async () => {
  const draft = {
    status: 'recoverable' as const,
    startedAt: '',
    instruction: 'A shop',
    lastErrorStage: 'checkpoint',
  }
  const failed = message('1', { failure: { stage: 'checkpoint', message: 'EIO /Users/ada' } })
  const said = message('0', { role: 'user', content: 'A shop' })
  const answered = [message('2', { role: 'user', content: 'Which colours?' }), message('3', {})]
  const { user, generate } = open({ messages: [said, failed, ...answered], draft })
  const told = await screen.findAllByText(/^I couldn’t save the updated design/)
  expect(told.at(-1)).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(generate.mock.lastCall![0]).toMatchObject({ instruction: 'A shop', again: '0' }))
})

test('tries again what failed last, also where an initiative asked for it after the founder’s own turn', async () => {
  const messages = [message('0', { role: 'user', content: 'A shop' })]
  const { user, generate, settle, tell, snapshot, push } = open({ messages })
  await user.type(await box(), 'A shop')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(generate).toHaveBeenCalledOnce())
  tell('workspace-accepted')
  tell('workspace-done')
  await act(async () => settle({ ok: true }))
  const instruction = 'Design the checkout'
  const draft = { status: 'recoverable' as const, startedAt: '', instruction, lastErrorStage: 'creator' }
  snapshot.projects = [projectNamed('set-a', { draft })]
  messages.push(message('1', { role: 'user', content: instruction, fromInitiative: true }))
  const design = { projectId: 'set-a', requestId: 'design:1' }
  act(() => push('studio:onStream', { ...design, type: 'workspace-status', phase: 'planning', note: '' }))
  act(() => push('studio:onStream', { ...design, type: 'workspace-error', stage: 'creator', message: 'No.' }))
  await user.click(await screen.findByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(generate).toHaveBeenCalledTimes(2))
  expect(generate.mock.lastCall![0]).toMatchObject({ instruction, again: '1' })
})

test('clears the sent words once they are accepted, also only when they are tried again', async () => {
  const { user, generate, settle, tell } = open()
  await user.type(await box(), 'A shop')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(generate).toHaveBeenCalledOnce())
  act(() => settle({ ok: false, error: 'generation_failed', message: 'No space left on the disk.' }))
  await user.click(await screen.findByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(generate).toHaveBeenCalledTimes(2))
  expect(await box()).toHaveValue('A shop')
  tell('workspace-accepted')
  await waitFor(async () => expect(await box()).toHaveValue(''))
})

test('answers the author’s questions as one message, and keeps answers until it is accepted', async () => {
  const questions = {
    title: 'Shop',
    questions: [
      { id: 'look', label: 'Look?', kind: 'single' as const, options: ['Calm', 'Loud'] },
      { id: 'logo', label: 'Logo?', kind: 'file' as const },
    ],
  }
  const drawn = [message('d', { role: 'user', fromInitiative: true }), message('e', {})]
  const { user, generate, tell, settle } = open({ messages: [message('q', { questions }), ...drawn] })
  await user.click(await screen.findByRole('button', { name: 'Loud' }))
  await user.upload(
    screen.getByLabelText('Logo?', { selector: 'input' }),
    new File(['x'], 'l.png', { type: 'image/png' }),
  )
  await screen.findByRole('button', { name: 'Remove l.png' })
  await user.click(screen.getByRole('button', { name: 'Send answer' }))
  await waitFor(() =>
    expect(generate.mock.lastCall![0]).toMatchObject({
      instruction: 'Answers to "Shop":\n- Look?: Loud\n- Logo?: attached l.png',
      attachments: [{ name: 'l.png' }],
    }),
  )
  expect(screen.queryByRole('button', { name: 'Loud' })).toBeNull()
  // Refused before it was accepted: the form comes back as it was left.
  await act(async () => settle({ ok: false, error: 'refused' }))
  expect(await screen.findByRole('button', { name: 'Loud' })).toHaveAttribute('aria-pressed', 'true')
  expect(screen.getByRole('button', { name: 'Remove l.png' })).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Decide for me' }))
  await waitFor(() => expect(generate).toHaveBeenCalledTimes(2))
  tell('workspace-accepted')
  tell('workspace-questions')
  await act(async () => settle({ ok: true }))
  expect(await screen.findByRole('button', { name: 'Loud' })).toHaveAttribute('aria-pressed', 'false')
  expect(screen.queryByRole('button', { name: 'Remove l.png' })).toBeNull()
})

test('takes along what was chosen in the author’s form when the rest is written as a message', async () => {
  const form = {
    title: 'Shop',
    questions: [
      { id: 'look', label: 'Look?', kind: 'single' as const, options: ['Calm', 'Loud'] },
      { id: 'logo', label: 'Logo?', kind: 'file' as const },
      { id: 'more', label: 'Anything else?', kind: 'text' as const },
    ],
  }
  const { user, generate, tell } = open({ messages: [message('1', { questions: form })] })
  await user.click(await screen.findByRole('button', { name: 'Loud' }))
  await user.upload(
    screen.getByLabelText('Logo?', { selector: 'input' }),
    new File(['x'], 'l.png', { type: 'image/png' }),
  )
  await screen.findByRole('button', { name: 'Remove l.png' })
  await user.type(await box(), 'No photos yet')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() =>
    expect(generate.mock.lastCall?.[0]).toMatchObject({
      instruction: 'Answers to "Shop":\n- Look?: Loud\n- Logo?: attached l.png\n\nNo photos yet',
      attachments: [{ name: 'l.png' }],
    }),
  )
  tell('workspace-accepted')
  await waitFor(async () => expect(await box()).toHaveValue(''))
  expect(JSON.stringify(localStorage)).not.toContain('Loud')
})

test('says as long as the designer is at work on another project, and keeps the words', async () => {
  let settle: (result: GenerationResult) => void = () => {}
  const generate = vi.fn(() => new Promise<GenerationResult>(done => (settle = done)))
  const { user } = openDesign({
    snapshot: { projects: [projectNamed('set-a', { name: 'Tea' }), projectNamed('set-b', { name: 'Cake' })] },
    studio: { generate },
  })
  await user.type(await box(), 'A shop')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await waitFor(() => expect(generate).toHaveBeenCalledOnce())
  await user.click(screen.getByRole('combobox', { name: 'Project' }))
  await user.click(await screen.findByRole('option', { name: 'Cake' }))
  await user.type(await box(), 'A bakery')
  await user.click(screen.getByRole('button', { name: 'Send' }))
  expect(await screen.findByText(/The designer is still at work on Tea/)).toBeVisible()
  expect(await box()).toHaveValue('A bakery')
  expect(generate).toHaveBeenCalledOnce()
  await act(async () => settle({ ok: true }))
  expect(screen.queryByText(/The designer is still at work/)).toBeNull()
  expect(await box()).toHaveValue('A bakery')
})

test('says what helps with an iPhone’s photo for as long as it is attached', async () => {
  const { user } = open()
  await box()
  const photo = new File(['x'], 'IMG_1.HEIC', { type: 'image/heic' })
  await user.upload(screen.getByLabelText('Attach files'), photo)
  expect(await screen.findByText(/as JPEG first/)).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Remove IMG_1.HEIC' }))
  expect(screen.queryByText(/as JPEG first/)).toBeNull()
})

test('keeps the files of a message while another project is open', async () => {
  const { user } = openDesign({
    snapshot: { projects: [projectNamed('set-a', { name: 'Tea' }), projectNamed('set-b', { name: 'Cake' })] },
  })
  const file = () => screen.queryByRole('button', { name: 'Remove a.png' })
  await box()
  await user.upload(screen.getByLabelText('Attach files'), new File(['x'], 'a.png', { type: 'image/png' }))
  await waitFor(() => expect(file()).toBeVisible())
  await user.click(screen.getByRole('combobox', { name: 'Project' }))
  await user.click(await screen.findByRole('option', { name: 'Cake' }))
  await waitFor(() => expect(file()).toBeNull())
  await user.click(screen.getByRole('combobox', { name: 'Project' }))
  await user.click(await screen.findByRole('option', { name: 'Tea' }))
  await waitFor(() => expect(file()).toBeVisible())
})

test('names an agent tool that is missing on this device', async () => {
  const missing = { state: 'missing', detail: 'Codex is not installed on this device.' }
  open({
    answers: {
      getNativeRuntimes: {
        ...READY_RUNTIMES,
        executionDevice: { kind: 'desktop', name: 'Mac' },
        probes: { codex: missing },
      },
    },
  })
  expect(await screen.findByText(missing.detail)).toBeVisible()
})

test('reads a picture once its message is in sight, and says which one is gone', async () => {
  const seen = showInSight()
  const conversationImage = vi.fn(async (_: string, sha256: string) =>
    sha256 === 'b' ? null : 'data:image/png;base64,eA==',
  )
  const attachments = ['a', 'b'].map(name => ({ name, mediaType: 'image/png', sha256: name }))
  open({ messages: [message('m', { role: 'user', attachments })], studio: { conversationImage } })
  await screen.findByRole('img', { name: 'a' })
  expect(conversationImage).not.toHaveBeenCalled()
  act(() => seen())
  expect(await screen.findByRole('button', { name: 'Expand a' })).toBeVisible()
  expect(await screen.findByText('b · Image unavailable')).toBeVisible()
  expect(conversationImage).toHaveBeenCalledTimes(2)
})

test('names the documents that came with a message, and not the text that was taken from one', async () => {
  const documents = ['plan.pdf', 'Brief.docx', 'Brief.docx.md', 'notes.md'].map(name => ({
    name,
    mediaType: 'text/plain',
    sha256: name,
  }))
  open({ messages: [message('m', { role: 'user', documents })] })
  for (const name of ['plan.pdf', 'Brief.docx', 'notes.md'])
    expect(await screen.findByText(name)).toBeVisible()
  expect(screen.queryByText('Brief.docx.md')).toBeNull()
})
