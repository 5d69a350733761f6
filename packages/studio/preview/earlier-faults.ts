// A change answers for its own faults. Those of the accepted design stay apart, also when their elements have moved or
// have got other words or another class. One that is clearly worse than it was is new.
import type { DesignCheckFinding, DesignChecks } from '../checks/design-checks.ts'
import { LIMITS } from '../checks/limits.ts'
import { sameIn, withoutEarlier } from '../checks/without-earlier.ts'
import { LOAD_FAILED } from './execute.ts'
import type { PreviewConsoleEntry, PreviewFaults, PreviewResult } from './preview.ts'

/** `before` is the same screen of the accepted design, rendered in the same way. */
export function withoutEarlierFaults(now: PreviewResult, before: PreviewResult | undefined): PreviewResult {
  const all = faultsOf(now)
  const known = before ? knownFrom(before, all) : { consoleErrors: [], assetErrors: [], findings: [] }
  const consoleErrors = withoutEarlier(
    all.consoleErrors,
    known.consoleErrors,
    sameIn('message'),
    (error, other) => withoutPlaces(error.message) === withoutPlaces(other.message),
  )
  const assetErrors = withoutEarlier(all.assetErrors, known.assetErrors, sameIn('url'))
  const findings = withoutEarlier(all.findings, known.findings, ...SAME_FINDING)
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
  consoleErrors: distinct(consoleErrors.filter(isError), ({ message }) => message),
  assetErrors: distinct(assetErrors, ({ url }) => url),
  findings: checks?.findings ?? [],
})

const distinct = <T>(items: readonly T[], keyOf: (item: T) => string): T[] => [
  ...new Map(items.map(item => [keyOf(item), item])).values(),
]

/** Lines move with every edit above them. */
const withoutPlaces = (message: string) => message.replace(/:\d+:\d+/g, '')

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
