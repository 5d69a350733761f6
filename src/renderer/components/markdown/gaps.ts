// A row of line breaks or of empty paragraphs would push what follows out of sight. As in a plain text, it is counted.
import { element, type Node, text } from './nodes.ts'

const MOST_EMPTY = 3

const isEmpty = (node: Node): boolean =>
  node.type === 'text'
    ? !node.value.trim()
    : node.type === 'element' &&
      (node.tagName === 'br' || (/^(?:p|h\d)$/.test(node.tagName) && node.children.every(isEmpty)))

export function withoutGaps(nodes: Node[]): Node[] {
  const shown: Node[] = []
  let gap: Node[] = []
  const end = () => {
    const lines = gap.filter(node => node.type === 'element')
    const [first] = lines
    const count = element('mark', [text(`${lines.length} empty lines`)])
    if (!first || lines.length <= MOST_EMPTY) shown.push(...gap)
    else if (first.tagName === 'br') shown.push(first, count, first)
    else shown.push(element('p', [count]))
    gap = []
  }
  for (const node of nodes) {
    if (isEmpty(node)) {
      gap.push(node)
      continue
    }
    end()
    shown.push(node)
  }
  end()
  return shown
}
