// What the founder answers for must be seen whole, since an agent who reads the text afterwards follows all of it. So a
// part of a page stands for its text only where it says the same signs in the same order; else the text stands there.
import { withoutGaps } from './gaps.ts'
import styles from './Markdown.module.css'
import { element, type Node, text } from './nodes.ts'
import { notesOf } from './notes.ts'
import { saysAll } from './signs.ts'
import { asWritten, seen, spellOut } from './spelled-out.ts'

/** A rehype plugin for the page of a text that was `written`, and perhaps repaired before it was parsed. */
export const exactPage = (written: string) => (page: { children: Node[] }, file: { toString(): string }) => {
  // The parser doesn't count the mark at the beginning of some files.
  const source = String(file).replace(/^\ufeff/, '')
  const children: Node[] = []
  let isExact = true
  let from = 0
  function standUntil(end: number) {
    const words = source.slice(from, end)
    const said = words.trim()
    const [before = '', after = ''] = said ? words.split(said) : [words]
    children.push(text(before))
    if (isReferences(said)) children.push(element('p', seen(said), styles.references), text(after))
    else if (said) {
      children.push(asWritten(said), text(after))
      isExact = false
    }
    from = end
  }
  const blocks = [...page.children, ...notesOf(page.children, source)].filter(({ position }) => position)
  for (const block of blocks.sort((a, b) => offsetOf(a) - offsetOf(b))) {
    const [start, end] = [offsetOf(block), block.position!.end.offset!]
    // A note within another block: that one stands as it was written.
    if (start < from) continue
    // What no block was made of, such as the address that a name stands for.
    standUntil(start)
    const { nodes, says } = spellOut(block, source)
    if (block.type === 'element' && saysAll(says, source.slice(start, end))) {
      children.push(...nodes)
      from = end
    } else standUntil(end)
  }
  standUntil(source.length)
  page.children = isExact || String(file) === written ? withoutGaps(children) : [asWritten(written)]
}

const offsetOf = ({ position }: Node) => position!.start.offset!

/** The addresses that the names of links stand for, one a line. */
const isReferences = (words: string) =>
  words !== '' && words.split('\n').every(line => /^\s*(?:\[[^[\]\\]+\]:[ \t]*\S+)?\s*$/.test(line))
