import {
  dayIn,
  filterLabels,
  insightPeriodLabel,
  type ObservationConfig,
} from '@quorvane/operating-contracts'
import { conversationById, isClosed } from '../conversations/conversation.ts'
import { toldReading } from '../insights/told-readings.ts'
import { promptNews } from '../notifications/prompt-news.ts'
import { toldVerdict } from '../outcomes/outcomes.ts'
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import { byClock, shortened } from '../text.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { promisesOf } from './contract-signals.ts'
import { activeMeasures, latestChecks } from './next-check.ts'
import { type CheckRow, checkOf, readingsOf } from './observation.ts'
import type { ObservationCheck, ObservationReading } from './records.ts'

/** What was read for the check that this room is about, and what earlier checks found. */
export const observationSituation: GivenSource = (store, { id }) => {
  const check = store.get<CheckRow>(
    `SELECT o.* FROM observation_checks o JOIN runs r ON r.id = o.run_id WHERE r.conversation_id = ?`,
    id,
  )
  if (!check) return null
  const config = JSON.parse(check.definition) as ObservationConfig
  const { successCriteria, startedAt, decideBy, measures, missionId } = config.observation
  const promises = promisesOf(store, missionId)
  const isDecided = missionId !== null && isClosed(conversationById(store, missionId))
  const verdict = isDecided && toldVerdict(store, missionId)
  const readings = readingsOf(check)
  const earlier = latestChecks(store, check.automation_id, 5).filter(one => one.runId !== check.run_id)
  const others = check.kind === 'exploratory' ? [] : notRead(store, check, config)
  const asked = openQuestions(store, id)
  const clock = (at: string) => byClock(at, config.timezone)
  const text = [
    `# This check\nNow: ${clock(store.now().toISOString())} (${config.timezone})`,
    // What failed or stood then may be otherwise by now.
    check.record &&
      `It was read on ${clock(checkOf(check).checkedAt)}, and nothing of it since then: the founder reads anew with “Check now”.`,
    check.kind === 'exploratory' && 'The founder asks about other dates than usual. Judge only those.',
    successCriteria && `Success: ${successCriteria}`,
    // Founders choose it so that nothing before it is taken for an effect.
    startedAt &&
      `Start of the observation, or launch of what it watches: ${dayIn(new Date(startedAt), config.timezone)}.`,
    verdict
      ? `The founder has decided, and resolved the initiative that this is about: ${verdict}`
      : decideBy && `The founder wants to decide by ${decideBy}.`,
    ...readings.map(reading => {
      const { label, role, purpose, criterion, maturityNote, filters, signalId } = measures.find(
        one => one.id === reading.measureId,
      )!
      return `## ${label} (measure ${reading.measureId}, ${role})\n${JSON.stringify({ purpose, reportsOn: promises[signalId ?? ''], target: criterion, maturityNote, population: filterLabels(filters), ...shown(reading) })}`
    }),
    others.length &&
      `# Measures that this check doesn’t read\n“overall” is about all measures: these count with what was last found.\n${others.join('\n')}`,
    earlier.length &&
      `# Earlier checks, the latest first\n${earlier.map(one => told(one, config.timezone)).join('\n')}`,
    asked.length &&
      `# What other checks asked the founder, and still waits\nDon’t ask it again: a later check is told the answer.\n${asked.join('\n')}`,
  ]
  return {
    text: text.filter(Boolean).join('\n\n'),
    sources: readings.flatMap(({ snapshotId, definition }) =>
      snapshotId && definition
        ? [
            {
              kind: 'measurement',
              ref: `artifact:${snapshotId}`,
              includedWhy: definition.label,
              state: 'current',
            },
          ]
        : [],
    ),
  }
}

function shown({ definition, reading, period, sourceError }: ObservationReading) {
  const { label, description, format, currency, unit, goodDirection, aggregation } = definition ?? {}
  return {
    period: period && insightPeriodLabel(period),
    metric: { label, description, format, currency, unit, goodDirection, aggregation },
    reading: definition && reading && period ? toldReading(definition, reading, period.timezone) : reading,
    sourceError,
  }
}

/** Each measure has its own interval. What is due today would otherwise be judged as if it were all. */
function notRead(store: Store, check: CheckRow, config: ObservationConfig) {
  const read = readingsOf(check).map(({ measureId }) => measureId)
  const others = activeMeasures(config).filter(({ id }) => !read.includes(id))
  if (!others.length) return []
  const findings = latestChecks(store, check.automation_id).flatMap(({ checkedAt, findings }) =>
    findings.map(finding => ({ ...finding, day: dayIn(new Date(checkedAt), config.timezone) })),
  )
  return others.map(({ id, label, role }) => {
    const last = findings.find(({ measureId }) => measureId === id)
    const found = last && `${last.day}, ${last.state}: ${last.takeaway ?? shortened(last.explanation, 200)}`
    return `- ${label} (${role}): ${found ?? 'not read yet'}`
  })
}

/** Each check is a talk of its own, and would ask the same anew. */
const openQuestions = (store: Store, conversationId: string) =>
  store
    .all<{ input: string }>(
      `SELECT p.input FROM conversations this JOIN conversations c ON c.subject_id = this.subject_id AND c.id <> this.id
         JOIN prompts p ON p.conversation_id = c.id AND p.kind = 'question' AND p.answered_at IS NULL
       WHERE this.id = ? ORDER BY p.created_at`,
      conversationId,
    )
    .map(({ input }) => {
      const { body } = promptNews(
        { asks: 'question', toolName: '', input: JSON.parse(input) as JsonObject },
        '',
      )
      return `- ${body}`
    })

const told = ({ checkedAt, overall, headline, summary, attention }: ObservationCheck, timezone: string) =>
  `- ${dayIn(new Date(checkedAt), timezone)}, ${overall}: ${headline ?? shortened(summary, 200)}${attention.reason && ` (called the founder: ${attention.reason})`}`
