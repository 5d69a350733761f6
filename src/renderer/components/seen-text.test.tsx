import { expect, it } from 'vitest'
import { runsOf } from './SeenText.tsx'

const shown = (text: string) =>
  runsOf(text)
    .map(({ text: words, isUnseen }) => (isUnseen ? `[${words}]` : words))
    .join('')

it.each([
  ['rm -rf /tmp/a\n\tls', 'rm -rf /tmp/a\n\tls'],
  ['echo \u202esafe\u202c', 'echo [U+202E]safe[U+202C]'],
  ['rm\u00a0-rf', 'rm[U+00A0]-rf'],
  ['pay\u200bpal \u{e0061}', 'pay[U+200B]pal [U+E0061]'],
  ['a\u001b[2K\rb', 'a[U+001B][2K[U+000D]b'],
  ['1\ufe0f', '1[U+FE0F]'],
  ['👩‍👧 ❤️ 👍🏽 Grüße, שלום', '👩‍👧 ❤️ 👍🏽 Grüße, שלום'],
  ['a\n\nb', 'a\n\nb'],
  [`true${'\n \t'.repeat(60)}; touch x`, 'true\n[59 empty lines]\n \t; touch x'],
  ['', ''],
])('shows %j as it is', (text, seen) => expect(shown(text)).toBe(seen))
