// Runs in a rendered page and lists its design faults, from the page alone.
import {
  type Color,
  compositeOver,
  contrastRatio,
  parseCssColor,
  requiredContrast,
  toHex,
} from '../../checks/color.ts'
import type { DesignCheckFinding, DesignCheckOptions, DesignChecks } from '../../checks/design-checks.ts'
import { LIMITS } from '../../checks/limits.ts'
import { DARK_MODE_FINDING, looksTheSameInBothModes } from './dark-mode.ts'
import {
  backgroundBehind,
  backgroundOf,
  boxOf,
  describe,
  hasDirectText,
  isClippedWithin,
  isInteractive,
  isVisible,
  styleOf,
  surfaceOf,
  targetBoxOf,
  textOf,
} from './elements.ts'

const SMALLEST_TARGET = 24
const TOUCH_TARGET = 44

interface TextElement {
  element: Element
  box: DOMRect
  surface: Element | undefined
}

/**
 * `bold` and `bolder` count as 700, and what holds no number, such as `normal`, as 400.
 */
const weightOf = (weight: string): number =>
  /^bold(er)?$/.test(weight) ? 700 : Number.parseFloat(weight) || 400

/**
 * Compared with `<` so that numbers go by value: a plain sort would put 10 before 9.
 */
const inOrder = <T extends string | number>(values: Set<T>): T[] =>
  [...values].sort((a, b) => (a < b ? -1 : 1))

/**
 * One walk over the elements checks targets, text contrast and clipping, and gathers texts and
 * overflowing boxes on the way. Overflow and overlaps are judged after it, because they need those
 * lists complete.
 */
export function collectDesignChecks({
  viewportWidth,
  touch,
  darkModeCheck,
  everyFinding = false,
}: DesignCheckOptions): DesignChecks {
  const most = everyFinding ? LIMITS.comparison : LIMITS.reader
  const findings: DesignCheckFinding[] = []
  const told = new Map<DesignCheckFinding['rule'], number>()
  const fontFamilies = new Set<string>()
  const fontSizes = new Set<number>()
  const fontWeights = new Set<number>()
  const textColors = new Set<string>()
  const surfaceColors = new Set<string>()
  const texts: TextElement[] = []
  const overflowing: { element: Element; right: number }[] = []
  let interactive = 0
  const all = [...document.body.querySelectorAll('*')]
  // Also set later, when a rule has more findings than its limit or there are too many texts to
  // compare.
  let truncated = all.length > most.elements

  // A finding beyond the limit of its rule is dropped and shows only in `truncated`. The counts at
  // the end are taken from the findings that were kept.
  function add(
    rule: DesignCheckFinding['rule'],
    severity: DesignCheckFinding['severity'],
    element: Element | null,
    detail: string,
  ) {
    const count = told.get(rule) ?? 0
    if (count >= most.findingsPerRule) {
      truncated = true
      return
    }
    told.set(rule, count + 1)
    findings.push({
      rule,
      severity,
      selector: element ? describe(element) : 'html',
      text: element ? textOf(element) : '',
      detail,
    })
  }

  function checkTarget(element: Element) {
    const minimum = touch ? TOUCH_TARGET : SMALLEST_TARGET
    const box = targetBoxOf(element)
    // Rounded before the comparison, so 23.5px passes as 24. With touch, a box of 30x60 is
    // advisory: 30 is not below 24, but below 44. Without touch it passes.
    const [width, height] = [Math.round(box.width), Math.round(box.height)]
    const smallest = Math.min(width, height)
    const size = `${width}x${height}px`
    const expected = `${minimum}x${minimum}`
    if (smallest < SMALLEST_TARGET)
      add('hit-target', 'blocking', element, `${size}; the minimum is 24x24 and ${expected} is expected here`)
    else if (smallest < minimum)
      add('hit-target', 'advisory', element, `${size}; touch targets should be at least ${expected}`)
  }

  /** `extra` tells size and weight where the finding gives them. */
  function checkContrast(element: Element, color: Color, label: string, extra = '') {
    const background = backgroundBehind(element)
    // Without a known background there is no ratio to judge, so nothing is reported.
    if (!background) return
    const { fontSize, fontWeight } = styleOf(element)
    // Translucent text is measured by the colour that it makes with what lies behind it.
    const shown = color.a < 1 ? compositeOver(color, background) : color
    const ratio = contrastRatio(shown, background)
    const required = requiredContrast(Number.parseFloat(fontSize), weightOf(fontWeight))
    // A ratio just short of the requirement passes: where 4.5 is needed, 4.46 is let through and
    // 4.44 is reported.
    if (ratio + 0.05 >= required) return
    const measured = `${label}${ratio.toFixed(2)}:1 for ${toHex(shown)} on ${toHex(background)}`
    add('text-contrast', 'blocking', element, `${measured}${extra}; needs ${required}:1`)
  }

  function checkText(element: Element) {
    const style = styleOf(element)
    const size = Number.parseFloat(style.fontSize)
    const weight = weightOf(style.fontWeight)
    // The first name of the list, whether or not the page really draws with that font.
    fontFamilies.add((style.fontFamily.split(',')[0] ?? '').trim().replace(/^["']|["']$/g, ''))
    // In steps of half a pixel: 13.33 and 13.5 are one size in the inventory.
    if (Number.isFinite(size)) fontSizes.add(Math.round(size * 2) / 2)
    fontWeights.add(weight)
    texts.push({ element, box: boxOf(element), surface: surfaceOf(element) })

    const color = parseCssColor(style.color)
    if (color) {
      textColors.add(toHex(color))
      checkContrast(element, color, '', ` at ${size}px/${weight}`)
    }
    const { scrollWidth, clientWidth } = element
    // Both widths are whole numbers, so a difference of one pixel may come from rounding alone.
    const cut = /^(?:hidden|clip)$/.test(style.overflowX) && style.textOverflow !== 'ellipsis'
    if (cut && scrollWidth > clientWidth + 1)
      add(
        'clipped-text',
        'advisory',
        element,
        `content is ${scrollWidth}px wide inside a ${clientWidth}px box with no ellipsis`,
      )
  }

  // A placeholder has the colour of its own pseudo-element, while size and weight for the required
  // contrast are read from the field.
  function checkPlaceholders() {
    for (const field of document.querySelectorAll('input[placeholder], textarea[placeholder]')) {
      if (!isVisible(field)) continue
      const color = parseCssColor(getComputedStyle(field, '::placeholder').color || styleOf(field).color)
      if (color) checkContrast(field, color, 'placeholder ')
    }
  }

  function checkOverflow() {
    // Furthest first: the first entry gives the reach of the page, and the first three are the
    // worst ones.
    overflowing.sort((a, b) => b.right - a.right)
    const pageWidth = Math.round(
      Math.max(document.documentElement.scrollWidth, document.body.scrollWidth, overflowing[0]?.right ?? 0),
    )
    if (pageWidth <= viewportWidth + 1) return
    const page = `in a ${viewportWidth}px viewport`
    // A parent that is not listed counts as 0. If parent and child both reach 500px, only the
    // parent is reported; a child that reaches 520px gets a finding of its own.
    const rights = new Map(overflowing.map(({ element, right }) => [element, right]))
    // What fills a box that is too wide adds nothing to that.
    const isWidest = ({ element, right }: (typeof overflowing)[number]) =>
      right > (rights.get(element.parentElement!) ?? 0)
    for (const { element, right } of everyFinding ? overflowing.filter(isWidest) : overflowing.slice(0, 3))
      add(
        'horizontal-overflow',
        'blocking',
        element,
        `reaches ${Math.round(right)}px ${page}; the page is ${pageWidth}px wide`,
      )
    // The page can scroll sideways though the walk listed no element. The finding then names
    // `html`.
    if (!overflowing.length)
      add('horizontal-overflow', 'blocking', null, `the page is ${pageWidth}px wide ${page}`)
  }

  function checkOverlaps() {
    // The pairs grow with the square of the texts, 200 of them making 19,900, hence a limit of its
    // own.
    truncated ||= texts.length > most.comparedTexts
    const candidates = texts.filter(({ box }) => box.width > 4 && box.height > 4).slice(0, most.comparedTexts)
    const flagged = new Set<TextElement>()
    for (const [index, first] of candidates.entries())
      for (const second of candidates.slice(index + 1)) {
        // A text is part of one finding at most. Three that all lie on one another give a single
        // finding, about the first two.
        if (flagged.has(first)) break
        if (flagged.has(second) || !overlap(first, second)) continue
        flagged.add(first).add(second)
        add(
          'overlapping-text',
          'blocking',
          first.element,
          `overlaps ${describe(second.element)} "${textOf(second.element)}" on the same surface`,
        )
      }
  }

  for (const element of all.slice(0, most.elements)) {
    if (!isVisible(element)) continue
    const background = backgroundOf(element)
    if (background && background.a > 0) surfaceColors.add(toHex(background))
    if (isInteractive(element)) {
      interactive++
      checkTarget(element)
    }
    const { left, right } = boxOf(element)
    // Listed are boxes that cross the right edge of the viewport. One that begins beyond it is
    // left out, as is one that is clipped on the way.
    if (right > viewportWidth + 1 && left < viewportWidth && !isClippedWithin(element, viewportWidth))
      overflowing.push({ element, right })
    if (hasDirectText(element)) checkText(element)
  }
  checkPlaceholders()
  checkOverflow()
  checkOverlaps()
  // Added without `add`, so no limit applies, and it stands last in the list.
  if (darkModeCheck && looksTheSameInBothModes()) findings.push(DARK_MODE_FINDING)

  const count = (severity: DesignCheckFinding['severity']) =>
    findings.filter(finding => finding.severity === severity).length
  return {
    findings,
    inventory: {
      fontFamilies: inOrder(fontFamilies),
      fontSizes: inOrder(fontSizes),
      fontWeights: inOrder(fontWeights),
      textColors: inOrder(textColors),
      surfaceColors: inOrder(surfaceColors),
    },
    counts: {
      text: texts.length,
      interactive,
      blocking: count('blocking'),
      advisory: count('advisory'),
    },
    truncated,
  }
}

/**
 * Texts overlap when they share a surface, neither contains the other, and the common area is at
 * least a quarter of the smaller box. Boxes of 100x20 and 80x20 that share 40x10 just count: 400
 * against 1600 / 4.
 */
function overlap(first: TextElement, second: TextElement): boolean {
  if (first.surface !== second.surface) return false
  const [a, b] = [first.box, second.box]
  const width = Math.min(a.right, b.right) - Math.max(a.left, b.left)
  const height = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top)
  // Tested before multiplying, since two negative sides would make a positive area.
  if (width <= 0 || height <= 0) return false
  const smaller = Math.min(a.width * a.height, b.width * b.height)
  return (
    width * height >= smaller / 4 &&
    !first.element.contains(second.element) &&
    !second.element.contains(first.element)
  )
}
