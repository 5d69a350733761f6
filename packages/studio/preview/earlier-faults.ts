// A change answers for its own faults. Those of the accepted design stay apart, also when their elements have moved or
// have got other words or another class. One that is clearly worse than it was is new.
import type { DesignCheckFinding, DesignChecks } from '../checks/design-checks.ts'
import { LIMITS } from '../checks/limits.ts'
import { sameIn, withoutEarlier } from '../checks/without-earlier.ts'
import { LOAD_FAILED } from './execute.ts'
import type { PreviewConsoleEntry, PreviewFaults, PreviewResult } from './preview.ts'

/**
 * `before` is the same screen of the accepted design, rendered in the same way. `later` is a second and longer look at
 * it, which shows what comes late, and what reads otherwise each time; `rested` is such a look at the changed screen.
 */
export function withoutEarlierFaults(
  now: PreviewResult,
  before: PreviewResult | undefined,
  later?: PreviewResult,
  rested?: PreviewResult,
): PreviewResult {
  const all = faultsOf(now)
  const known = before ? knownFrom(before, all) : { consoleErrors: [], assetErrors: [], findings: [] }
  // A look that didn't come to its end excuses nothing.
  const newIn = (look: PreviewFaults) =>
    later?.checks ? newAfterTwoLooks(look, known, faultsOf(later)) : newFaults(look, known)
  const { consoleErrors, assetErrors, findings: blamed } = newIn(all)
  const findings = rested?.checks
    ? withoutPassing(blamed, known.findings, newIn(faultsOf(rested)).findings)
    : blamed
  const earlierFaults = {
    consoleErrors: all.consoleErrors.filter(error => !consoleErrors.includes(error)),
    assetErrors: all.assetErrors.filter(error => !assetErrors.includes(error)),
    findings: all.findings.filter(finding => !findings.includes(finding)),
  }
  const { checks, ok: _, reason: __, ...rest } = now
  const ok = !consoleErrors.length && !assetErrors.length
  return {
    ...rest,
    ok,
    consoleErrors: [...now.consoleErrors.filter(entry => !isError(entry)), ...consoleErrors],
    assetErrors,
    ...(checks && { checks: { ...checks, ...forReader(checks, findings) } }),
    ...(Object.values(earlierFaults).some(faults => faults.length > 0) && { earlierFaults }),
    ...(!ok && {
      reason: `${consoleErrors.length} console/load errors; ${assetErrors.length} blocked assets`,
    }),
  }
}

const newFaults = (now: PreviewFaults, known: PreviewFaults): PreviewFaults => ({
  consoleErrors: withoutEarlier(
    now.consoleErrors,
    known.consoleErrors,
    sameIn('message'),
    (error, other) => wordsOf(error) === wordsOf(other),
  ),
  assetErrors: withoutEarlier(now.assetErrors, known.assetErrors, sameIn('url')),
  findings: withoutEarlier(now.findings, known.findings, ...SAME_FINDING),
})

/** New is what neither look had. Both had most of the old faults, which must not excuse twice as many. */
function newAfterTwoLooks(now: PreviewFaults, first: PreviewFaults, second: PreviewFaults): PreviewFaults {
  const [one, other] = [newFaults(now, first), newFaults(now, second)]
  const varies = varyingIn(textsOf(now), textsOf(first), textsOf(second))
  return {
    consoleErrors: one.consoleErrors.filter(
      error => other.consoleErrors.includes(error) && !varies(wordsOf(error)),
    ),
    assetErrors: one.assetErrors.filter(error => other.assetErrors.includes(error) && !varies(error.url)),
    findings: one.findings.filter(finding => other.findings.includes(finding)),
  }
}

/** A page that moves is too wide by another figure at each moment; what it had before, it may show in passing. */
const withoutPassing = (
  blamed: readonly DesignCheckFinding[],
  before: readonly DesignCheckFinding[],
  atRest: readonly DesignCheckFinding[],
): DesignCheckFinding[] =>
  blamed.filter(
    finding => atRest.some(sameElement(finding)) || !before.some(({ rule }) => rule === finding.rule),
  )

const sameElement =
  ({ rule, selector }: DesignCheckFinding) =>
  (other: DesignCheckFinding): boolean =>
    other.rule === rule && other.selector === selector

const textsOf = ({ assetErrors, consoleErrors }: PreviewFaults): string[] => [
  ...consoleErrors.map(wordsOf),
  ...assetErrors.map(({ url }) => url),
]

/**
 * Whether a text is like an old one that no other look had in the same words. Only those are known by their form
 * alone: among steady ones, another number or query is another picture or font.
 */
function varyingIn(now: string[], first: string[], second: string[]): (text: string) => boolean {
  const onlyIn = (look: string[], other: string[]) =>
    look.filter(text => !other.includes(text) && !now.includes(text))
  const forms = new Set([...onlyIn(first, second), ...onlyIn(second, first)].map(formOf))
  return text => forms.has(formOf(text))
}

const formOf = (text: string) =>
  text.replace(/\?[^\s'"]+/g, '').replace(/[\w-]+/g, word => (/\d/.test(word) ? '#' : word))

/** Where the accepted screen didn't come to be looked at, nothing can be said against the change but that it doesn't either. */
function knownFrom(before: PreviewResult, now: PreviewFaults): PreviewFaults {
  const known = faultsOf(before)
  const wasSeen = !known.consoleErrors.some(isLoadFailure)
  return {
    consoleErrors: wasSeen
      ? known.consoleErrors
      : [...known.consoleErrors, ...now.consoleErrors.filter(error => !isLoadFailure(error))],
    assetErrors: wasSeen ? known.assetErrors : now.assetErrors,
    findings: before.checks ? known.findings : now.findings,
  }
}

const isLoadFailure = ({ message }: PreviewConsoleEntry) => message.startsWith(LOAD_FAILED)
const isError = ({ level }: PreviewConsoleEntry) => level === 'error'

/** A script that fails again and again, as often as its time allows, fails once. */
const faultsOf = ({ assetErrors, checks, consoleErrors }: PreviewResult): PreviewFaults => ({
  consoleErrors: distinct(consoleErrors.filter(isError), ({ message }) => withoutTimes(message)),
  assetErrors: distinct(assetErrors, ({ url }) => url),
  findings: checks?.findings ?? [],
})

const distinct = <T>(items: readonly T[], keyOf: (item: T) => string): T[] => [
  ...new Map(items.map(item => [keyOf(item), item])).values(),
]

/** The time of day, and the seconds since 1970: two looks may fall in the same second, and a third not. */
const withoutTimes = (message: string) =>
  message.replace(/(?<![:\d])\d\d?(?::\d\d){1,2}(?:\.\d+)?(?!\d)|(?<==)\d{10}(?!\d)/g, '')

/** Lines move with every edit above them. */
const wordsOf = ({ message }: PreviewConsoleEntry) => withoutTimes(message).replace(/:\d+:\d+/g, '')

const CLEARLY_WORSE = 1.25

const SAME_FINDING = [
  sameIn<DesignCheckFinding>('rule', 'selector', 'text', 'detail'),
  sameIn<DesignCheckFinding>('rule', 'selector', 'detail'),
  sameIn<DesignCheckFinding>('rule', 'text', 'detail'),
  (now: DesignCheckFinding, before: DesignCheckFinding) =>
    now.rule === before.rule &&
    now.severity === before.severity &&
    now.selector === before.selector &&
    // Other words in other colours are somebody's choice; other words in a small link make it longer or shorter.
    (now.text === before.text || now.rule !== 'text-contrast') &&
    badness(now) <= badness(before) * CLEARLY_WORSE,
]

/** From what was measured; 0 where a fault is just there. */
function badness({ detail, rule }: DesignCheckFinding): number {
  const [first = 0, second = 0] = (detail.match(/\d+(?:\.\d+)?/g) ?? []).map(Number)
  switch (rule) {
    case 'text-contrast':
      return 1 / first
    case 'hit-target':
      return 1 / Math.min(first, second)
    case 'horizontal-overflow':
    case 'clipped-text':
      return first - second
    case 'overlapping-text':
    case 'dark-mode':
      return 0
  }
}

function forReader({ counts, truncated }: DesignChecks, findings: readonly DesignCheckFinding[]) {
  const told = new Map<string, number>()
  const shown = findings.filter(({ rule }) => {
    const count = (told.get(rule) ?? 0) + 1
    told.set(rule, count)
    return count <= LIMITS.reader.findingsPerRule
  })
  const count = (severity: DesignCheckFinding['severity']) =>
    shown.filter(finding => finding.severity === severity).length
  return {
    findings: shown,
    counts: { ...counts, blocking: count('blocking'), advisory: count('advisory') },
    truncated: truncated || shown.length < findings.length,
  }
}
