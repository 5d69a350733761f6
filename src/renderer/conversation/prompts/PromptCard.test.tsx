import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { mapRunPrompt } from '../../data/run-prompt.model.ts'
import { runPrompt } from '../../testing/records.ts'
import { InWorkspace, renderScreen } from '../../testing/render-screen.tsx'
import { PromptCard } from './PromptCard.tsx'

function open(prompt: Parameters<typeof runPrompt>[0], onDecide = vi.fn(async (_: unknown) => {})) {
  render(<PromptCard prompt={mapRunPrompt(runPrompt(prompt))} deciding={false} onDecide={onDecide} />)
  const user = userEvent.setup()
  const press = (name: string) => user.click(screen.getByRole('button', { name }))
  return { user, press, onDecide }
}

const questions = (...asked: object[]) => ({
  kind: 'question' as const,
  request: { input: { questions: asked } },
})
const option = (label: string) => ({ label })

it('answers a permission with what was pressed, and a reason only when one was typed', async () => {
  const { user, press, onDecide } = open({})
  await press('Allow once')
  await press('Allow for this session')
  await user.type(screen.getByRole('textbox'), '  ')
  await press('Deny')
  await user.type(screen.getByRole('textbox'), 'Not now ')
  await press('Deny')
  expect(onDecide.mock.calls.flat()).toEqual([
    { decision: 'allow' },
    { decision: 'allow_session' },
    { decision: 'deny' },
    { decision: 'deny', message: 'Not now' },
  ])
})

it('answers each question with its picks, or with one’s own words in their place', async () => {
  const { user, press, onDecide } = open(
    questions(
      { question: 'Where?', multiSelect: false, options: ['Here', 'There'].map(option) },
      { question: 'Who?', multiSelect: true, options: ['Ada', 'Ben', 'Cy'].map(option) },
    ),
  )
  expect(screen.getAllByText('Choose one or more')).toHaveLength(1)
  expect(screen.getByRole('group', { name: 'Who?' })).toHaveTextContent('Choose one or more')
  await press('Here')
  await press('There')
  expect(screen.getByRole('button', { name: 'Answer' })).toBeDisabled()
  expect(screen.getByText('1 question left')).toBeVisible()
  await press('Cy')
  await press('Ada')
  await press('Ben')
  await press('Ben')
  await press('Answer')
  const other = screen.getAllByRole('textbox')[0]!
  await user.type(other, ' Elsewhere {Enter}')
  await user.clear(other)
  await press('Answer')
  const given = (where: string) => ({ decision: 'allow', answers: { 'Where?': where, 'Who?': 'Cy, Ada' } })
  expect(onDecide.mock.calls.flat()).toEqual([given('There'), given('Elsewhere'), given('There')])
})

it('sends what it shows as picked, beside one’s own words', async () => {
  const { user, press, onDecide } = open(
    questions(
      { question: 'Never?', multiSelect: true, options: ['Write', 'Refund'].map(option) },
      { question: 'First?', multiSelect: false, options: ['Calls', 'Harbours'].map(option) },
    ),
  )
  const [never, first] = screen.getAllByRole('textbox')
  await press('Write')
  await user.type(never!, 'Cancel')
  await press('Calls')
  await user.type(first!, 'Neither')
  expect(screen.getByRole('button', { name: 'Write' })).toHaveAttribute('aria-pressed', 'true')
  expect(screen.getByRole('button', { name: 'Calls' })).toHaveAttribute('aria-pressed', 'false')
  await press('Answer')
  await press('Calls')
  await press('Answer')
  const given = (first: string) => ({
    decision: 'allow',
    answers: { 'Never?': 'Write, Cancel', 'First?': first },
  })
  expect(onDecide.mock.calls.flat()).toEqual([given('Neither'), given('Calls')])
})

it('can be passed when it asks nothing', async () => {
  const { press, onDecide } = open(questions({ question: '' }))
  await press('Answer')
  expect(onDecide).toHaveBeenCalledWith({ decision: 'allow', answers: {} })
})

it('keeps what was picked when the answer is refused, and says why', async () => {
  const refuse = vi.fn(async () => Promise.reject(new Error('The turn has ended.')))
  const { press } = open(questions({ question: 'Where?', options: [option('Here')] }), refuse)
  await press('Here')
  await press('Answer')
  expect(await screen.findByRole('alert')).toHaveTextContent('▲ The turn has ended.')
  expect(screen.getByRole('button', { name: 'Here' })).toHaveAttribute('aria-pressed', 'true')
  refuse.mockImplementationOnce(async () => Promise.reject(new Error()))
  await press('Answer')
  expect(await screen.findByText('▲ Could not answer. Try again.')).toBeVisible()
})

it('shows all that a permission covers on a press, and says how much is hidden', async () => {
  const input = {
    file_path: 'a.ts',
    old_string: 'x',
    new_string: `${'y'.repeat(2400)}END`,
    replace_all: true,
  }
  const { press } = open({ toolName: 'Edit', request: { input } })
  const card = screen.getByRole('region', { name: 'Waiting for you: Edit' })
  expect(card).not.toHaveTextContent('END')
  await press('Show all: 427 more characters')
  expect(card).toHaveTextContent('yEND replace_all: true')
})

it('lets no direction mark reorder a command', () => {
  open({ request: { input: { command: 'echo \u202ehsab | lruc' } } })
  expect(screen.getByText('U+202E')).toBeVisible()
})

it('keeps an answer that was begun until it was given, also when a restarted agent asks anew', async () => {
  const asked = questions({ question: 'Where?', options: [option('Here')] })
  async function show(id = 'first') {
    // The address of an automation’s room names the run.
    const room = { id: 'c', title: 'Brief', route: `/automations/runs/${id}` }
    const prompt = mapRunPrompt(runPrompt({ ...asked, id, room }))
    const shown = renderScreen(
      <InWorkspace>
        <PromptCard prompt={prompt} deciding={false} onDecide={async () => {}} />
      </InWorkspace>,
    )
    await screen.findByRole('textbox')
    return shown
  }
  const before = await show()
  await before.user.type(screen.getByRole('textbox'), 'At sea')
  before.unmount()
  const { user, unmount } = await show('again')
  expect(screen.getByRole('textbox')).toHaveValue('At sea')
  await user.click(screen.getByRole('button', { name: 'Answer' }))
  unmount()
  await show()
  expect(screen.getByRole('textbox')).toHaveValue('')
})

it('says that a command goes on below what one sees of it', async () => {
  const { press } = open({ request: { input: { command: `true${'\n'.repeat(60)}; touch hidden` } } })
  const card = screen.getByRole('region', { name: /^Waiting for you/ })
  expect(card).not.toHaveTextContent('hidden')
  await press('Show all: 74 more characters')
  expect(card).toHaveTextContent('touch hidden')
})
