import { expect, test } from 'vitest'
import { attachmentProblem, joinFiles, takeFiles } from './attachments.ts'
import { studioConversationText } from './conversation-text.ts'
import { formatDurationMs, withoutLegacyCost } from './message-text.ts'
import {
  answerFor,
  EMPTY_STUDIO_ANSWERS,
  formatStudioAnswers,
  isSegmentedQuestion,
} from './question-answers.ts'

test.each([
  ['[`DESIGN.md`](https://a.test/pages.json) and https://a.test/pages.json', null],
  ['See [pages.json](/Users/ada/x/pages.json) or [the shop](~/shop)', 'See page organization or the shop'],
  ['`DESIGN.md` and `const a = 1`', 'design notes and `const a = 1`'],
  [
    'Wrote "/srv/data/of mine.txt" at file:///srv/a.txt.',
    'Wrote local working files at local working files.',
  ],
  ['/Users/ada/x/screens/home/Screen.tsx.', 'the page design.'],
  [
    'Visual review unavailable at native_author_self_review.',
    'The designer did not review these screens itself.',
  ],
  ['In /Users/ada/x/Screen.tsx, (/tmp/work)', 'In local working files, (local working files)'],
  ['~/Library/Application Support/Q/studio/sets/set-1/workspace is', 'Studio working files is'],
  ['screens/home.tsx but not myscreens/home.tsx', 'the page design but not myscreens/home.tsx'],
  ['Read ./.quorvane/context/TOKENS.md. Not .QUORVANE', 'Read Studio working files. Not .QUORVANE'],
  [
    'Previewed at <host-path> in <workspace>. render_board, submit_review',
    'Previewed in Studio working files. page previews, a design review',
  ],
  ['A price of 3/4, and/or a \uE0007\uE001plain line', 'A price of 3/4, and/or a 7plain line'],
  ['Costs https://a.b/x \uE0000\uE001', 'Costs https://a.b/x 0'],
  ['https://a.b/[DESIGN.md](https://a.b/x)', null],
])('says %j in plain words', (text, plain) => {
  expect(studioConversationText(text)).toBe(plain ?? text)
})

// By the square of its length any of these would take minutes.
test.each(['[', '[a](', '[a](<)', '[a](https://', 'file://a', ',', ' '])(
  'reads half a million letters of %j',
  piece => {
    const text = `file://[a](${piece.repeat(480_000 / piece.length)}`
    expect(studioConversationText(`${text} x`)).toMatch(/ x$/)
  },
)

test.each([
  [999, '1.0s'],
  [59_999, '60.0s'],
  [60_000, '1m 0s'],
  [3_599_499, '59m 59s'],
  [3_599_500, '1h 0m 0s'],
])('%i ms read %s', (ms, text) => expect(formatDurationMs(ms)).toBe(text))

test('drops only a cost at the very end', () => {
  expect(withoutLegacyCost('Done for $5.00 · $0.00')).toBe('Done for $5.00')
  expect(withoutLegacyCost('Costs · $0.00 a day')).toBe('Costs · $0.00 a day')
})

const held = (count: number, mediaType = 'image/png') => Array.from({ length: count }, () => ({ mediaType }))

test('two batches that are read at once don’t pass the limit together', () => {
  const image = (name: string) => ({ name, mediaType: 'image/png', dataUrl: '' })
  const ten = Array.from({ length: 10 }, (_, n) => image(`a${n}`))
  const joined = joinFiles(ten, ten)
  expect(joined.attachments).toHaveLength(12)
  expect(joined.problem).toBe('Up to 12 images per message.')
})

test('a batch counts what it has taken, and its content names the decided type', async () => {
  const shot = (name: string) => new File(['x'], name, { type: 'image/png' })
  const full = await takeFiles([shot('a'), shot('b'), shot('c')], held(11))
  expect(full.added.map(({ name }) => name)).toEqual(['a'])
  expect(full.problem).toBe('Up to 12 images per message. Up to 12 images per message.')
  const { added } = await takeFiles([new File(['x'], 'Plan.DOCX', { type: 'application/octet-stream' })], [])
  expect(added[0]!.dataUrl).toMatch(/^data:application\/vnd\.openxml.*;base64,eA==$/)
  expect(attachmentProblem({ name: '', size: 1 }, undefined, [])).toMatch(/^That file is not a supported/)
  const size = 8 * 1024 * 1024
  expect(attachmentProblem({ name: 'a', size }, 'image/png', held(6, 'text/csv'))).toBeNull()
  expect(attachmentProblem({ name: 'a', size: size + 1 }, 'image/png', [])).toBe('a is larger than 8 MB.')
})

const FORM = {
  title: 'Shop',
  questions: [
    { id: 'look', label: 'Look?', kind: 'multi' as const, options: ['Calm', 'Loud', 'Warm'] },
    { id: 'name', label: 'Name?', kind: 'text' as const },
    { id: 'logo', label: 'Logo?', kind: 'file' as const },
  ],
}

test('answers read as one message, in the order in which they were chosen', () => {
  const answers = {
    choices: { look: ['Warm', 'Gone', 'Calm'] },
    text: { name: '  ' },
    files: { logo: ['a.png', 'b.png'] },
  }
  expect(formatStudioAnswers(FORM, answers, 'follow_up')).toBe(
    'Answers to "Shop":\n- Look?: Warm, Calm\n- Name?: skipped, you decide\n- Logo?: attached a.png, b.png\nAsk me follow-up questions before building.',
  )
  expect(formatStudioAnswers(FORM, EMPTY_STUDIO_ANSWERS, 'decide')).toBe(
    'Answers to "Shop": all skipped. Decide everything and build now.',
  )
  // An id may be called like something that every object has.
  expect(answerFor({ id: 'constructor', label: '', kind: 'text' }, EMPTY_STUDIO_ANSWERS)).toBeNull()
})

test('few short choices stand side by side', () => {
  const single = (...options: string[]) =>
    isSegmentedQuestion({ id: 'a', label: 'a', kind: 'single', options })
  expect(single('a', 'b', 'c'.repeat(24))).toBe(true)
  expect(single('a', 'c'.repeat(25))).toBe(false)
  expect(single('a', 'b', 'c', 'd')).toBe(false)
})
