// Whatever Markdown makes of a text, the founder who approves it must see all of it. Two marked words are put into every
// construct, and each must be there to be read, in letters that one sees.
import { render } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, it } from 'vitest'
import { ExactText } from './ExactText.tsx'

/** Blanks without width, marks that turn the order around, and letters that no font draws. */
const HIDDEN = [
  0x1b, 0xad, 0x34f, 0x61c, 0x180e, 0x200b, 0x200c, 0x200d, 0x200f, 0x202b, 0x202d, 0x202e, 0x2028, 0x2060,
  0x2062, 0x2067, 0x2800, 0x3164, 0xfe0e, 0xfeff, 0xe0061, 0xe0141,
].map(code => String.fromCodePoint(code))

/** Within a line; `a` and `b` are the marked words. */
const INLINE: Record<string, (a: string, b: string) => string> = {
  text: (a, b) => `${a} **${b}** ~~${a}~~ _${b}_`,
  code: (a, b) => `\`${a}\` \`\` ${b} \` ${a} \`\``,
  'code with a bar': (a, b) => `\`${a} | ${b}\``,
  'a link': (a, b) => `[${a}](https://e.com/${b})`,
  'a link without words': (a, b) => `[](https://e.com/${a}) [ ](https://e.com/${b})`,
  'a link that isn’t followed': (a, b) => `[${a}](/${b}) [x](mailto:${b}@e.com)`,
  'a link with a title': (a, b) => `[${a}](https://e.com "${b}") [x](<https://e.com/ ${a}>)`,
  'a link within brackets': (a, b) => `[${a}](https://e.com/(${b}))`,
  'a link by name': (a, b) => `[${a}][${b}] [${a}][] [${b}]`,
  'a picture': (a, b) => `![${a}](https://e.com/${b}) [![${a}](/${b})](https://e.com)`,
  'a bare address': (a, b) => `<https://e.com/${a}> www.e.com/${b} ${a}@e.com <x:${b}>`,
  html: (a, b) => `<b title="${a}">${b}</b> <!-- ${a} --> <?${b}?> <!X ${a}> <![CDATA[${b}]]>`,
  'a note': (a, b) => `${a}[^${b}] ^[${a}]`,
  escapes: (a, b) => `\\*${a}\\* ${b}\\\n${a}  \n${b}`,
  'letters by their number': (a, b) => `${a}&#x202e;${b}&#x2067;${a}&#8203;${b}&shy;&#xe0061;`,
  'hidden characters': (a, b) => HIDDEN.map(one => `${a}${one}${b}${one}${one}`).join(' '),
}

const BLOCKS: Record<string, (a: string, b: string) => string> = {
  paragraph: (a, b) => `${a}\n${b}`,
  headings: (a, b) => `# ${a} #\n\n${b}\n===`,
  quote: (a, b) => `> ${a}\n> > ${b}`,
  list: (a, b) => `- ${a}\n  - x\n    1. ${b}`,
  'list of tasks': (a, b) => `- [ ] ${a}\n- [x] ${b}`,
  'list in one line': (a, b) => `Steps: 1. ${a}. 2. ${b}. Or: - ${a}. - ${b}.`,
  table: (a, b) => `| a | ${a} |\n|---|---|\n| 1 | ${b} |`,
  'table with a cell too many': (a, b) => `| a | b |\n|---|---|\n| 1 | 2 | ${a} | ${b} |`,
  'table without its outer bars': (a, b) => `a | b\n-|-\n1 | 2 | ${a}\n${b} | 2 | ${b}`,
  'fenced code': (a, b) => `\`\`\`${a}\n${b}\n\`\`\``,
  'fenced code of many words': (a, b) => `- x\n\n  ~~~js ${a}-${b}\u00a0${a}\n  ${b}\n  ~~~`,
  'empty code': (a, b) => `\`\`\`${a}-${b}\n\`\`\``,
  'code by its indent': (a, b) => `x\n\n    ${a}\n\t${b}`,
  'html block': (a, b) => `<details><summary>${a}</summary>\n\n${b}\n\n</details>\n<script>\n${a}\n</script>`,
  comments: (a, b) => `x\n<!-- ${a} -->\n<!-- a --> ${b} <!-- b -->\n\n<!--\n${a}\n\n${b}\n-->`,
  definitions: (a, b) => `x\n\n[${a}]: /${b}\n\n> 1. [x]: <${a}>\n>    "${b}"`,
  'a note’s text': (a, b) => `x[^1]\n\n[^1]: ${a}\n[^2]: ${b}`,
  'head of a file': (a, b) => `---\n${a}: ${b}\n---\n\n:::${a}\n${b}\n:::`,
}

const show = (md: string, lite = false) =>
  render(
    <MemoryRouter>
      <ExactText lite={lite} md={md} />
    </MemoryRouter>,
  )

const WORDS = /qalpha|qbeta/g
const UNSEEN = /(?![\n\r\t])[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}\u2800]/u

function hides(md: string, lite: boolean): boolean {
  const { container, unmount } = show(md, lite)
  const text = container.textContent
  unmount()
  return (text.match(WORDS)?.length ?? 0) < md.match(WORDS)!.length || UNSEEN.test(text)
}

it.each([
  ['page', false],
  ['card', true],
])('shows every word that is approved on a %s', (_, lite) => {
  const hidden = Object.entries(BLOCKS).flatMap(([block, write]) =>
    Object.entries(INLINE).flatMap(([inline, put]) =>
      hides(write(put('qalpha', 'qbeta'), put('qbeta', 'qalpha')), lite) ? `${inline} in ${block}` : [],
    ),
  )
  expect(hidden).toEqual([])
})

it.each([
  ['2*30*4 EUR', '2*30*4 EUR'],
  ['Orders of\n> 100 EUR', '> 100 EUR'],
  ['> EUR 100', '> EUR 100'],
  ['1. Back up\n7. Delete\n3. Tell Ida', '7. Delete'],
  ['5. Pay\n5. Pay', '5. Pay 5. Pay'],
])('changes no figure of %j', (md, seen) => {
  expect(show(md).container).toHaveTextContent(seen)
})

it.each([
  '>= 95 %',
  'packages/*/dist and apps/*/dist',
  '*/dist and apps/*',
  'a***b***c',
  '**/dist and apps/**',
  'src/*.ts and lib/*.ts',
  '__init__.py and __main__.py',
  '__dirname',
  'the __proto__ of it',
  'x~1~y and ~a/~b',
  'C:\\Users\\ida\\.ssh',
])('leaves the signs of “%s” where they mark nothing', words => {
  for (const md of [words, `- ${words}`, `1. Keep\n   ${words}`])
    expect(show(md, true).container.textContent.replace(/\s+/g, ' ')).toContain(words)
})

it('keeps "more than" where a line begins with it', () => {
  expect(show('Refund\n> half of the price\n> a week').container).toHaveTextContent(
    '> half of the price > a week',
  )
})

it.each([
  ['**Ship**, *then* __tell Ida__.', 'strong, em', 3],
  ['(**5 €**/month) “*new*”—**重要**です', 'strong, em', 3],
  ['Ida wrote:\n> We *want* it', 'blockquote em', 1],
  ['> We want it\n> at once', 'blockquote', 1],
  ['Terms &amp; prices &lt; 5 &euro; **now**', 'strong', 1],
  ['See the **terms**[^1].\n\n[^1]: They *hold* until May.\n\n## Next', 'strong, sup, em, h2', 4],
  ['See [the **terms**][t].\n\n[t]: https://e.com/terms\n[u]: https://e.com/u', 'strong, a', 2],
])('draws %j as a page', (md, marked, count) => {
  const { container } = show(md)
  expect(container.querySelectorAll(marked)).toHaveLength(count)
  expect(container.querySelector('pre')).toBeNull()
  expect(container.textContent).not.toMatch(/&\w+;|[*]/)
})

it('names a note as its text does, where it was written', () => {
  expect(show('Paid[^refund] twice.\n\n[^refund]: Within a day.\n\nThen close.').container).toHaveTextContent(
    'Paid[refund] twice. [refund] Within a day. Then close.',
  )
})

it.each([
  ['a list', '- Within a day\n    - By card', 'li'],
  ['code', '```\n    refund()\n    ```', 'pre > code'],
  ['a table', '| day | sum |\n    |---|---|\n    | 1 | 5 |', 'table'],
  ['words', 'Within a day', 'div > p'],
])('draws a note that is named twice and ends with %s', (_, end, marked) => {
  const { container } = show(`Paid[^1] twice[^1].\n\n[^1]: Refunds:\n\n    ${end}\n\nThen close.`)
  expect(container).toHaveTextContent(/^Paid\[1\] twice\[1\]\. \[1\] Refunds: .* Then close\.$/)
  expect(container.querySelector(marked)).not.toBeNull()
})

it.each(['\\\n', '&nbsp;\n\n', '#\n'])('counts a row of %j instead of pushing the rest away', empty => {
  const { container } = show(
    `Pay Ida.${empty === '\\\n' ? '' : '\n\n'}${empty.repeat(40)}Then delete her berth.`,
  )
  expect(container).toHaveTextContent(/^Pay Ida. ?40 empty lines ?Then delete her berth.$/)
  expect(container.querySelectorAll('br, p, h1').length).toBeLessThan(5)
})

it('draws a text with a million blanks in it', () => {
  expect(show(`Orders >${' '.repeat(1_000_000)}of Ida`).container).toHaveTextContent('Orders > of Ida')
})

const PLAN = `\ufeff# Plan

1. **Ship** the [page](https://e.com) by 5 March, for 12\u00a0€.
1. See [the talk](/initiatives/0b9e1c52-7d0f-4f0a-9a52-0c1d2e3f4a5b) 👩‍👧 ❤️

> 1. Then *measure*

> 3 of 5 want it [see www.e.com].

| a | b |
|:-:|---|
| 1 | \`x \\| y\` |

- [X] سلام و می‌خواهم [more][1]

\`\`\`ts
const a = 2 * 3
\`\`\``

it('draws an ordinary text as a page, with the addresses and languages that it names', () => {
  const { container } = show(PLAN)
  expect(container.querySelectorAll('h1, strong, a, blockquote, table, input, pre > code')).toHaveLength(10)
  expect(container).toHaveTextContent(/the page \(https:\/\/e.com\) by .* the talk 👩‍👧 .* tsconst a/)
  expect(container.querySelector('mark')).toBeNull()
})

it('leaves the rest a page where a part stands as it was written', () => {
  const { container } = show(`${PLAN}\n\n<!-- Pay Ida -->\n\n[1]: https://e.com/1`)
  expect(container.querySelectorAll('h1, strong, a, blockquote, table, input, pre > code')).toHaveLength(11)
  expect(
    [...container.querySelectorAll('pre:not(:has(code))')].map(part => part.textContent?.trim()),
  ).toEqual(['<!-- Pay Ida -->'])
  expect(container).toHaveTextContent(/\[1\]: https:\/\/e.com\/1$/)
})
