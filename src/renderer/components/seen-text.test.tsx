import { expect, it } from 'vitest'
import { runsOf } from './SeenText.tsx'

const shown = (text: string, prose?: boolean) =>
  runsOf(text, prose)
    .map(({ text: words, isUnseen }) => (isUnseen ? `[${words}]` : words))
    .join('')

it.each([
  ['rm -rf /tmp/a\n\tls', 'rm -rf /tmp/a\n\tls'],
  ['echo \u202esafe\u202c', 'echo [U+202E]safe[U+202C]'],
  ['rm\u00a0-rf', 'rm[U+00A0]-rf'],
  ['pay\u200bpal \u{e0061}', 'pay[U+200B]pal [U+E0061]'],
  ['a\u001b[2K\rb', 'a[U+001B][2K[U+000D]b'],
  ['1\ufe0f', '1[U+FE0F]'],
  ['👩‍👧 ❤️ 👍🏽 1️⃣ Grüße, שלום', '👩‍👧 ❤️ 👍🏽 1️⃣ Grüße, שלום'],
  ['🏴󠁧󠁢󠁥󠁮󠁧󠁿 می‌خواهم ශ්‍රී', '🏴󠁧󠁢󠁥󠁮󠁧󠁿 می‌خواهم ශ්‍රී'],
  ['🏴\u{e0067}\u{e006f}', '🏴[U+E0067][U+E006F]'],
  ['a\n\nb', 'a\n\nb'],
  [`true${'\n \t'.repeat(60)}; touch x`, 'true\n[59 empty lines]\n \t; touch x'],
  ['', ''],
])('shows %j as it is', (text, seen) => expect(shown(text)).toBe(seen))

it.each([
  ['« Déjà 12\u202f000\u00a0€ »\r\n\u3000春', '« Déjà 12\u202f000\u00a0€ »\r\n\u3000春'],
  ['a\u00a0\u00a0b', 'a[U+00A0][U+00A0]b'],
  ['80\u200f – 20 נ', '80[U+200F] – 20 נ'],
])('shows the prose %j as people read it', (text, seen) => expect(shown(text, true)).toBe(seen))
