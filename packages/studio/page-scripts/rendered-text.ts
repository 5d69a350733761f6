/** What a reader sees: without hidden parts, with line breaks where the layout has them. */
export const renderedText = (element: Element): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not count
  (element instanceof HTMLElement ? element.innerText : element.textContent) ?? ''
