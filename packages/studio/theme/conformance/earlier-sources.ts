// A theme may come to a project long after its screens. What the accepted design says already is no fault of a change.
import type { TokenConformanceDiagnostic } from './diagnostic.ts'

export interface EarlierSources {
  /** Of the design that they belong to. */
  id: string
  /** Nothing for a file that wasn't there. */
  textOf(file: string): string | undefined
}

/** Takes away as many faults of each kind as there were, those on unchanged lines first. */
export function withoutEarlier(
  now: readonly TokenConformanceDiagnostic[],
  before: readonly TokenConformanceDiagnostic[],
): TokenConformanceDiagnostic[] {
  const kindOf = ({ rule, message }: TokenConformanceDiagnostic) => `${rule} ${message}`
  const lineOf = (fault: TokenConformanceDiagnostic) => `${kindOf(fault)} ${fault.snippet}`
  const known = [...before]
  const isNew = (keyOf: typeof kindOf) => (fault: TokenConformanceDiagnostic) => {
    const at = known.findIndex(other => keyOf(other) === keyOf(fault))
    if (at >= 0) known.splice(at, 1)
    return at < 0
  }
  return now.filter(isNew(lineOf)).filter(isNew(kindOf))
}
