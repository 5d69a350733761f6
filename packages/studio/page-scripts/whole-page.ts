// A long page is pictured beyond its window, which stays as it is: "100vh" must mean what it means to a visitor.
import { roundedClip } from '../chrome/measures.ts'
import { finishAnimations, stillness, twoFrames, watchChanges } from './preview-steps.ts'

/** A page that draws slowly must not use up the time that a step of its render has. */
const LONGEST_VISIT_MS = 3000
const LONGEST_IMAGE_WAIT_MS = 1000
const POSE = 'quorvane-pose'

/** Styles that the page's own scripts and observers don't notice. */
const hold = (element: Element, styles: Keyframe, options?: KeyframeAnimationOptions) =>
  element.animate([styles, styles], { fill: 'both', ...options })

const elementsIn = (root: ParentNode): Element[] =>
  [...root.querySelectorAll('*')].flatMap(one => [one, ...(one.shadowRoot ? elementsIn(one.shadowRoot) : [])])

const isFadedOut = (element: Element) => getComputedStyle(element).opacity === '0'

/** Scrolls to the foot and back, for the images and sections that wait until somebody comes by. */
export async function visitPage(mostHeight: number): Promise<void> {
  const end = performance.now() + LONGEST_VISIT_MS
  const appeared = new Set<Element>()
  // Most pages take no notice of a visitor. One that does may also still have been drawing, so it gets another visit.
  for (let visits = 0; visits < 2 && performance.now() < end; visits++) {
    const hasStirred = watchChanges()
    await scrollThrough(mostHeight, end, appeared)
    const takesNotice = hasStirred()
    scrollTo({ top: 0, behavior: 'instant' })
    if (!takesNotice) break
    await stillness()
  }
  // Some fade out again once they are out of sight.
  for (const element of appeared)
    if (isFadedOut(element) && getComputedStyle(element).position !== 'fixed')
      hold(element, { opacity: 1, transform: 'none' })
}

/** Comes to rest at the foot. */
async function scrollThrough(mostHeight: number, end: number, appeared: Set<Element>) {
  for (const element of elementsIn(document))
    if (getComputedStyle(element).contentVisibility === 'auto')
      hold(element, { contentVisibility: 'visible' })
  const beyond = Math.min(document.scrollingElement?.scrollHeight ?? 0, mostHeight) - innerHeight
  const waiting = elementsIn(document).filter(
    element => isFadedOut(element) && element.getBoundingClientRect().bottom > innerHeight,
  )
  const look = () => {
    finishAnimations()
    for (const element of waiting) if (!isFadedOut(element)) appeared.add(element)
  }
  const stops = Math.ceil(beyond / (innerHeight * 0.75))
  for (let stop = 1; stop <= stops && performance.now() < end; stop++) {
    scrollTo({ top: (beyond * stop) / stops, behavior: 'instant' })
    await twoFrames()
    look()
  }
  await Promise.all([beyond > 0 && imagesLoaded(), stillness()])
  look()
}

function imagesLoaded(): Promise<unknown> {
  const coming = [...document.images].filter(image => !image.complete && image.checkVisibility())
  return Promise.race([
    Promise.allSettled(coming.map(image => image.decode())),
    new Promise(resolve => setTimeout(resolve, LONGEST_IMAGE_WAIT_MS)),
  ])
}

/**
 * What holds on to the window's lower edge, a tab bar or the device's own corners, would lie across the middle of the
 * picture: it goes to the picture's foot, where the canvas shows it too.
 */
export function posePage(height: number): void {
  const beyond = height - innerHeight
  const poses: Parameters<typeof hold>[] = []
  for (const element of elementsIn(document))
    for (const pseudoElement of [null, '::before', '::after']) {
      const styles = atFoot(element, getComputedStyle(element, pseudoElement), beyond)
      if (styles) poses.push([element, styles, { pseudoElement }])
    }
  const root = document.documentElement
  const radius = Number.parseFloat(getComputedStyle(root).getPropertyValue('--studio-device-radius'))
  if (radius) poses.push([root, { clipPath: roundedClip(innerWidth, height, radius) }])
  for (const [element, styles, options] of poses) hold(element, styles, { ...options, id: POSE })
}

/** The design checks judge the page as it is in its window. */
export function endPose(): void {
  const roots = [document, ...elementsIn(document).flatMap(element => element.shadowRoot ?? [])]
  for (const animation of roots.flatMap(root => root.getAnimations()))
    if (animation.id === POSE) animation.cancel()
}

function atFoot(element: Element, style: CSSStyleDeclaration, beyond: number): Keyframe | undefined {
  const lowered = (length: string) => `calc(${length} - ${beyond}px)`
  // A lower margin moves only what hangs on the lower edge, and lengthens what hangs on both.
  if (style.position === 'fixed' && !(element as HTMLElement).offsetParent?.closest('body *'))
    return { marginTop: style.marginTop, marginBottom: lowered(style.marginBottom) }
  if (style.position === 'sticky' && style.bottom !== 'auto' && !isInPane(element))
    return { bottom: lowered(style.bottom) }
  return undefined
}

function isInPane({ parentElement: parent }: Element): boolean {
  if (!parent || parent === document.body) return false
  return !['visible', 'clip'].includes(getComputedStyle(parent).overflowY) || isInPane(parent)
}
