// How an observation stands as a whole. A check may read some of its measures only; what earlier ones found of the others
// still holds. Lists, the home screen, the brief and an initiative's verdict all take it from here.
import { isDeepStrictEqual } from 'node:util'
import type { Measure } from '@quorvane/operating-contracts'
import { BAD, BREACHED, breached } from './attention.ts'
import { judged } from './next-check.ts'
import type { ObservationCheck, ObservationConfig } from './records.ts'

/** The latest check, with each measure's latest word and with every guardrail that is still breached. */
export function standingOf(
  checks: ObservationCheck[],
  { observation: { measures } }: ObservationConfig,
): ObservationCheck | null {
  const [latest] = checks
  if (!latest) return null
  const criteria = measures.flatMap(measure => criterionIn(checks, measure))
  const words = breached(
    measures.filter(({ status }) => status === 'active'),
    criteria,
  )
  const said = latest.attention.reason
  return {
    ...latest,
    criteria,
    overall: words && !BAD.includes(latest.overall) ? 'needs_attention' : latest.overall,
    attention: { reason: said.startsWith(BREACHED) ? words : said || words },
  }
}

/** Another target, or another number to hold against it, is open until the next check. */
function criterionIn(checks: ObservationCheck[], measure: Measure): ObservationCheck['criteria'] {
  const { id } = measure
  const check = checks.find(one => judged(one, id))
  const found = check?.criteria.find(one => one.measureId === id)
  if (!found) return []
  const recorded = check!.definition.observation.measures.find(one => one.id === id)!
  const isSame = isDeepStrictEqual(judgedBy(recorded), judgedBy(measure))
  return [isSame ? found : { measureId: id, status: 'unresolved' }]
}

const judgedBy = ({ criterion, metricId, filters, window }: Measure) => [criterion, metricId, filters, window]
