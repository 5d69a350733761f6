import { type Element, element, type Node, text } from './nodes.ts'

/** As it stands in the text: "[^1]" becomes "[1]", also where the name is no number. */
const nameAt = (source: string, { position }: Node) =>
  source.slice(position!.start.offset! + '[^'.length).replace(/\].*/s, '')

export const noteName = (source: string, reference: Element) => `[${nameAt(source, reference)}]`

/** The parser gathers notes at the end of a page. Here each can stand where it was written, under its own name. */
export const notesOf = (page: Node[], source: string): Element[] =>
  page
    .flatMap(block => childrenOf(block, 'section'))
    .flatMap(list => childrenOf(list, 'ol'))
    .flatMap(note => (note.type === 'element' ? asBlock(note, source) : []))

const childrenOf = (node: Node, tagName: string) =>
  node.type === 'element' && node.tagName === tagName && !node.position ? node.children : []

function asBlock(note: Element, source: string): Element {
  const { children } = withoutWayBack(note)
  const first = children.find(child => child.type === 'element')
  const name = text(`${noteName(source, note)} `)
  if (first?.tagName === 'p') first.children.unshift(name)
  else children.unshift(element('p', [name]))
  return { ...element('div', children), position: note.position }
}

/** Nothing within a text is a place to go to. */
const withoutWayBack = <T extends Node>(node: T): T =>
  node.type === 'element'
    ? { ...node, children: node.children.filter(child => !isWayBack(child)).map(withoutWayBack) }
    : node

const isWayBack = (node: Node) => node.type === 'element' && 'dataFootnoteBackref' in node.properties
