// What the founder answers for must be seen whole, since an agent who reads the text afterwards follows all of it. So a
// part of a page stands for its text only where it says the same signs in the same order; else the text stands there.
import { signsOf } from './signs.ts'
import { asWritten, type Node, spellOut, text } from './spelled-out.ts'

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
    if (said) children.push(asWritten(said), text(after))
    if (said) isExact = false
    from = end
  }
  for (const block of page.children) {
    // Notes are gathered at the end of a page. Their words already stand where they were written.
    if (!block.position) continue
    const [start, end] = [block.position.start.offset!, block.position.end.offset!]
    // What no block was made of, such as the address that a name stands for.
    standUntil(start)
    const { nodes, says } = spellOut(block, source)
    if (block.type === 'element' && signsOf(says) === signsOf(source.slice(start, end))) {
      children.push(...nodes)
      from = end
    } else standUntil(end)
  }
  standUntil(source.length)
  page.children = isExact || String(file) === written ? children : [asWritten(written)]
}
