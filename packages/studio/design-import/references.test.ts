import { expect, test } from 'vitest'
import { referencesIn } from './references.ts'

test.each<[string, string[]]>([
  ['<img src="img/a.png">', ['img/a.png']],
  ["import x from './b/c.JSX?raw'", ['b/c.JSX']],
  ['p{background:url(img/a (1).png) url( b.png)}', ['img/a (1).png', 'b.png']],
  ['<p style="background: url(a.png)"><p style="x url(b.svg#c)">', ['a.png', 'b.svg']],
  ['src: url(f.woff2) format("woff2"), url(`g.ttf`)', ['f.woff2', 'g.ttf']],
  ['<a href="https://a.example/x.png" title="not.a.reference">', []],
  ['"/root.png" "../up.png" a.png (a.txt)', ['/root.png', '../up.png']],
])('%s refers to %j', (text, expected) => {
  expect([...referencesIn(text)]).toEqual(expected)
})
