// What a preview does inside the page it renders.
import type { PreviewAction } from '../preview/action.ts'
import { componentsLoaded } from './components-loaded.ts'
import { renderedText } from './rendered-text.ts'

const MOST_ROWS = 250
const DEEPEST_ROW = 12
const LONGEST_LABEL = 160

export const twoFrames = () =>
  new Promise<void>(resolve => requestAnimationFrame(() => requestAnimationFrame(() => resolve())))

/** An entrance that is half over hides what the screen shows: everything that ends is taken to its end. */
export function finishAnimations(): boolean {
  let finished = false
  for (const animation of document.getAnimations()) {
    const end = animation.effect?.getComputedTiming().endTime
    const runsInTime = animation.timeline instanceof DocumentTimeline && animation.playbackRate > 0
    if (!runsInTime || !Number.isFinite(end)) continue
    animation.finish()
    finished = true
  }
  return finished
}

export async function settleDocument(): Promise<void> {
  await componentsLoaded()
  await document.fonts?.ready.catch(() => {})
  await twoFrames()
  if (finishAnimations()) await twoFrames()
}

function fill(element: Element, value: string) {
  const kind =
    [HTMLTextAreaElement, HTMLSelectElement].find(type => element instanceof type) ?? HTMLInputElement
  // Frameworks replace the element's own setter to ignore changes they made themselves.
  Object.getOwnPropertyDescriptor(kind.prototype, 'value')!.set!.call(element, value)
  for (const type of ['input', 'change']) element.dispatchEvent(new Event(type, { bubbles: true }))
}

export async function act(action: PreviewAction): Promise<void> {
  const element = document.querySelector(action.selector)
  if (!element) throw new Error(`Preview target not found: ${action.selector}`)
  switch (action.type) {
    case 'click':
      if (element.matches(':disabled')) throw new Error(`Preview target is disabled: ${action.selector}`)
      if (element instanceof HTMLElement) element.click()
      else element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
      break
    case 'fill':
      fill(element, action.value ?? '')
      break
    case 'scroll':
      element.scrollBy(action.x ?? 0, action.y ?? 0)
  }
  await twoFrames()
}

function labelOf(element: Element): string | null {
  const given = element.getAttribute('aria-label')
  if (given !== null) return given
  if (!element.matches('button, a, input, textarea, h1, h2, h3, [role="button"]')) return null
  return (renderedText(element) || element.getAttribute('placeholder') || '').trim().slice(0, LONGEST_LABEL)
}

function describe(element: Element, depth: number): string {
  const classes = (element.getAttribute('class') ?? '').trim().split(/\s+/).filter(Boolean).slice(0, 3)
  const name = element.tagName.toLowerCase() + (element.id && `#${element.id}`)
  const label = labelOf(element)
  const row = `${'  '.repeat(depth)}${[name, ...classes].join('.')}`
  return label ? `${row} ${JSON.stringify(label)}` : row
}

/** The element tree as indented rows, with the page's size. */
export function domEvidence() {
  const root = document.documentElement as HTMLElement | null
  const rows: string[] = []
  const walk = (element: Element, depth: number) => {
    if (rows.length >= MOST_ROWS) return
    rows.push(describe(element, depth))
    if (depth < DEEPEST_ROW) for (const child of element.children) walk(child, depth + 1)
  }
  if (root) walk(root, 0)
  return {
    nodes: document.querySelectorAll('*').length,
    height: Math.max(root?.scrollHeight ?? 0, root?.clientHeight ?? 0, document.body?.scrollHeight ?? 0),
    width: root?.clientWidth ?? innerWidth,
    outline: rows.join('\n'),
  }
}

const QUIET_MS = 100
const LONGEST_WAIT_MS = 1500

/** A chart on a canvas moves in without any change of the document. */
const lastDrawn = () => (document.querySelector('canvas') && window.__quorvaneFrameAt) || 0

const observeAll = { subtree: true, childList: true, attributes: true, characterData: true }

/** Tells whether the page has changed or drawn since; the marks of its device don't count. */
export function watchChanges(): () => boolean {
  const start = performance.now()
  const seen: MutationRecord[] = []
  const observer = new MutationObserver(records => void seen.push(...records))
  observer.observe(document, observeAll)
  return () => {
    seen.push(...observer.takeRecords())
    observer.disconnect()
    return (
      lastDrawn() > start || seen.some(({ attributeName }) => !attributeName?.startsWith('data-quorvane-'))
    )
  }
}

/** A picture taken while things still move shows a half-faded page: waits until nothing has changed for a moment. */
export function stillness(): Promise<void> {
  return new Promise(resolve => {
    const start = performance.now()
    let changed = start
    const observer = new MutationObserver(() => {
      changed = performance.now()
    })
    observer.observe(document, observeAll)
    const look = () => {
      finishAnimations()
      const now = performance.now()
      if (now - Math.max(changed, lastDrawn()) < QUIET_MS && now - start < LONGEST_WAIT_MS)
        return setTimeout(look, 16)
      observer.disconnect()
      resolve()
    }
    look()
  })
}
