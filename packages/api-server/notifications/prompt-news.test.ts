import { expect, test } from 'vitest'
import { promptNews } from './prompt-news.ts'

test.each([
  ['permission', { command: 'rm old', description: 'Delete old bookings' }, 'Delete old bookings · Clean up'],
  ['permission', { file_path: '/src/expire.ts' }, '/src/expire.ts · Clean up'],
  ['permission', {}, 'Bash · Clean up'],
  ['question', { questions: [{ question: 'Which pier?' }] }, 'Which pier? · Clean up'],
  ['question', { questions: [null] }, 'Clean up'],
  ['question', {}, 'Clean up'],
] as const)('a %s about %j says "%s"', (asks, input, body) => {
  expect(promptNews({ asks, toolName: 'Bash', input }, 'Clean up').body).toBe(body)
})
