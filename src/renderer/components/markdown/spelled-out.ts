// Names on a page what it usually keeps to itself: where a link leads, the language of a piece of code, and characters
// that can't be seen.
import { runsOf } from '../SeenText.tsx'
import { withoutGaps } from './gaps.ts'
import { keptAddress } from './link-filter.ts'
import styles from './Markdown.module.css'
import { type Element, element, type Node, text } from './nodes.ts'
import { noteName } from './notes.ts'
import { isQuoteAt, unplainMark } from './plain-marks.ts'
import { saysAll, signsOf } from './signs.ts'

export const seen = (words: string): Node[] =>
  runsOf(words, true).map(run => (run.isUnseen ? element('mark', [text(run.text)]) : text(run.text)))

export const asWritten = (words: string): Node => element('pre', seen(words), styles.source)

interface SpelledOut {
  nodes: Node[]
  /** All that they say, numbers of lists included. */
  says: string
}

/** `source` is what the page was made of. */
export function spellOut(node: Node, source: string): SpelledOut {
  // HTML is written out as text.
  if (node.type === 'text' || node.type === 'raw') return { nodes: seen(node.value), says: node.value }
  if (node.type !== 'element') return { nodes: [], says: '' }
  const numbers = node.tagName === 'ol' ? numbersOf(node, source) : null
  const parts = node.children.map(child => {
    const { nodes, says } = spellOut(child, source)
    return { nodes, says: (numbers?.get(child) ?? '') + says }
  })
  node.children = withoutGaps(parts.flatMap(part => part.nodes))
  const says = parts.map(part => part.says).join('')
  const own = sourceOf(node, source)
  switch (node.tagName) {
    case 'em':
    case 'strong':
    case 'del':
      return asMarked(node, says, source)
    case 'sup': {
      const name = noteName(source, node)
      return { nodes: [{ ...node, children: seen(name) }], says: name }
    }
    case 'a':
      return withAddress(node, says, own)
    case 'blockquote':
      return asCompared(node, says, source)
    case 'pre':
      return withLanguage(node, says, own)
    case 'input':
      return { nodes: [node], says: node.properties.checked ? 'x' : '' }
    default:
      return { nodes: [node], says }
  }
}

const sourceOf = ({ position }: Node, source: string) =>
  source.slice(position?.start.offset ?? 0, position?.end.offset ?? 0)

/** As the page counts the items. Many write a 1 before each; a number of more than two figures has no room there. */
function numbersOf({ children, properties }: Element, source: string) {
  const items = children.filter(child => child.type === 'element')
  const isCounted = !items.every(item => /^1[.)]/.test(sourceOf(item, source)))
  const first = Number(properties.start ?? 1)
  const drawn = (index: number) => (first + index < 100 ? String(isCounted ? first + index : 1) : '')
  return new Map<Node, string>(items.map((item, index) => [item, drawn(index)]))
}

function asMarked(words: Element, says: string, source: string): SpelledOut {
  const mark = unplainMark(source, words)
  if (!mark) return { nodes: [words], says }
  return { nodes: [text(mark), ...words.children, text(mark)], says: mark + says + mark }
}

/** The mark of a quote may be meant as "more than", before a figure or within a sentence. */
function asCompared(quote: Element, says: string, source: string): SpelledOut {
  const own = sourceOf(quote, source)
  const first = quote.children.find(child => child.type === 'element')
  const isQuote = isQuoteAt(source, quote.position!.start.offset!)
  if (first?.tagName !== 'p' || (isQuote && !signsOf(own).startsWith('≥'))) return { nodes: [quote], says }
  if (/\n[ \t]*>/.test(own)) return { nodes: [asWritten(own)], says: own }
  const [mark = ''] = /^>[ \t]?/.exec(own) ?? []
  first.children.unshift(text(mark))
  return { nodes: isQuote ? [quote] : quote.children, says: mark + says.trim() }
}

/** Unless its words say it, or it is a record of this application. */
function withAddress(link: Element, words: string, own: string): SpelledOut {
  // One that was found within a text has no source of its own.
  if (!own || saysAll(words, own)) return { nodes: [link], says: words }
  const followedBy = (said: string, shown: string) => ({
    nodes: [link, element('span', seen(shown), styles.address)],
    says: words + said,
  })
  // The address stands where this name is explained.
  const name = /\]\[([^[\]]+)\]$/.exec(own)?.[1]
  if (name) return followedBy(name, ` [${name}]`)
  const address = String(link.properties.href)
  const isRecord = address.startsWith('/') && keptAddress(address, 'href')
  return words === address || (isRecord && words.trim())
    ? { nodes: [link], says: words + address }
    : followedBy(address, ` (${address})`)
}

function withLanguage(code: Element, says: string, own: string): SpelledOut {
  code.properties.className = styles.wrapped ? [styles.wrapped] : []
  const language = /^(?:`{3,}|~{3,})[ \t]*(\S+)[ \t]*(?:[\r\n]|$)/.exec(own)?.[1]
  if (!language) return { nodes: [code], says }
  code.children.unshift(element('span', seen(language), styles.language))
  return { nodes: [code], says: language + says }
}
