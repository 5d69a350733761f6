/** Some lines of a tooltip. A whole letter or report is read where it opens, not over the list that names it. */
const SHOWN_WHOLE = 300

/** Whose words end with "…" here, unless something shows them whole already. */
export function cutTextAt(node: Element): Element | null {
  if (node.closest('[title]')) return null
  for (let at: Element | null = node; at && !at.matches('main, body'); at = at.parentElement) {
    const style = getComputedStyle(at)
    const isLine = style.getPropertyValue('text-overflow') === 'ellipsis'
    const isClamped = !['', 'none'].includes(style.getPropertyValue('-webkit-line-clamp'))
    if ((isLine && at.scrollWidth > at.clientWidth) || (isClamped && at.scrollHeight > at.clientHeight + 1))
      return at.textContent.length <= SHOWN_WHOLE ? at : null
  }
  return null
}
