// A proposed theme as one sees it: its colours, type and spacing, before and after.
import type { ThemeProposalSummary } from '@shared/studio/theme.ts'
import type { CSSProperties, ReactNode } from 'react'
import styles from './theme.module.css'

type Change = ThemeProposalSummary['changes'][number]

/**
 * Sorts variables by their names alone; one that matches no pattern, such as "--shadow-card", is
 * in no sight. A typeface may also come from a text class, as in ".text-title font-family".
 */
const KINDS = {
  palette: /^--(?:palette|color)-/,
  family: /^--font-family-|^\.\S+ font-family$/,
  size: /^--font-size-/,
  radius: /^--radius-/,
  space: /^--space-/,
}
/**
 * Empty and "unset" both mean that there was nothing before.
 */
const before = ({ from }: Change) => (from && from !== 'unset' ? from : undefined)
/** "--palette-accent-600" is "accent 600". */
const nameOf = ({ name }: Change) =>
  name.replace(/^(?:--(?:palette|color|font-\w+|radius|space)|\.text)-/, '').replaceAll('-', ' ')

/** With each value that another names in its place: the window knows none of these names. What isn't known stays out. */
function filledIn(changes: readonly Change[]): Change[] {
  // With "--palette-accent-600" changed to "#25c", a value "var(--palette-accent-600)" becomes
  // "#25c".
  const fill = (change: Change, side: 'from' | 'to') => {
    const value = change[side].replace(/var\((--[\w-]+)\)/g, (named, name) => {
      // Looks on the same side, so old values are filled from old ones and new from new. A name
      // that isn't found, or is empty there, leaves the reference standing.
      return changes.find(one => one.name === name)?.[side] || named
    })
    // There is one pass only, so a reference that stands, or came in with a replacement, empties
    // the whole value. An empty from then reads as no earlier value, while an empty to drops the
    // change in the filter below.
    return value.includes('var(') ? '' : value
  }
  return changes
    .map(change => ({ ...change, from: fill(change, 'from'), to: fill(change, 'to') }))
    .filter(({ to }) => to)
}
/** Several kinds of text often share a typeface. */
const isFirst = ({ from, to }: Change, at: number, all: readonly Change[]) =>
  all.findIndex(one => one.from === from && one.to === to) === at

/** From light to dark: step 25 stands before 100. */
const byStep = (a: Change, b: Change) => a.name.localeCompare(b.name, 'en', { numeric: true })
/**
 * Compares the leading numbers and doesn't look at units: 0.875rem stands before 1rem.
 */
const bySize = (a: Change, b: Change) => Number.parseFloat(a.to) - Number.parseFloat(b.to)

export function ThemeSample({ changes }: { changes: readonly Change[] }) {
  const known = filledIn(changes)
  // filter makes a new array each time, so the sorting below leaves known as it is.
  const of = (kind: keyof typeof KINDS) => known.filter(({ name }) => KINDS[kind].test(name))
  // Text sizes are shown in the proposed sans typeface; if the changes hold none, no font is set
  // on them.
  const sans = of('family').find(({ name }) => name.endsWith('sans'))
  // Spacing and corners differ only in the CSS property that takes the value, and the property
  // also picks the class.
  const shape = (property: 'width' | 'borderRadius') => (value: string) => (
    <i className={styles[property === 'width' ? 'space' : 'corner']} style={{ [property]: value }} />
  )
  return (
    <>
      <Sight title="Colours" changes={of('palette').sort(byStep)} className={styles.colors}>
        {value => <i className={styles.color} style={{ backgroundColor: value }} />}
      </Sight>
      <Sight title="Typefaces" changes={of('family').filter(isFirst)} className={styles.lines}>
        {value => <span style={{ fontFamily: value }}>Hamburg 0123</span>}
      </Sight>
      <Sight title="Text sizes" changes={of('size').sort(bySize)} className={styles.sizes}>
        {value => <span style={{ fontSize: value, fontFamily: sans?.to } as CSSProperties}>Ag</span>}
      </Sight>
      <Sight title="Spacing" changes={of('space').sort(bySize)} className={styles.sizes}>
        {shape('width')}
      </Sight>
      <Sight title="Corners" changes={of('radius').sort(bySize)} className={styles.sizes}>
        {shape('borderRadius')}
      </Sight>
    </>
  )
}

interface SightProps {
  title: string
  changes: readonly Change[]
  className: string | undefined
  /**
   * Draws one value. It serves both rows and isn't called where a value is missing.
   */
  children(value: string): ReactNode
}

function Sight({ title, changes, className, children }: SightProps) {
  if (changes.length === 0) return null
  const row = (label: string, pick: (change: Change) => string | undefined) => (
    <div className={styles.sight}>
      <small>{label}</small>
      <div className={className}>
        {changes.map(change => {
          // A variable without an earlier value still gets its span, empty and with "none" in its
          // title, so both rows hold the same variables in the same places.
          const value = pick(change)
          return (
            <span key={change.name} title={`${nameOf(change)}: ${value ?? 'none'}`}>
              {value !== undefined && children(value)}
            </span>
          )
        })}
      </div>
    </div>
  )
  // One earlier value is enough for a "Before" row; without any, there is a single row called
  // "New".
  const hasBefore = changes.some(before)
  return (
    <section aria-label={title} className={styles.group}>
      <h4>{title}</h4>
      {hasBefore && row('Before', before)}
      {row(hasBefore ? 'After' : 'New', ({ to }) => to)}
    </section>
  )
}
