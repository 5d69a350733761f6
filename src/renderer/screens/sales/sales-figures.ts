// What the pipeline adds up to. Lost leads count at the stage where they were lost.
import { addDays } from '@quorvane/operating-contracts'
import { type AudienceRecord, audienceName, isWon, reasonName } from '../../data/sales.model.ts'
import {
  byText,
  type Lead,
  localDay,
  type Pipeline,
  stageIndex,
  todayOrder,
  todaySections,
} from './sales-view.ts'

/** A share in whole percents, halves going up. */
export const pct = (part: number, whole: number) =>
  whole === 0 ? '–' : `${Math.round((part * 100) / whole)}%`

const reaching = (leads: readonly Lead[], pipeline: Pipeline, stageId: string) => {
  const at = stageIndex(pipeline, stageId)
  return leads.filter(lead => stageIndex(pipeline, lead.stageId) >= at).length
}

export function scoreboard(leads: readonly Lead[], pipeline: Pipeline, today: string) {
  const contacted = reaching(leads, pipeline, 'contacted')
  return {
    leads: leads.length,
    contacted,
    replyRate: pct(reaching(leads, pipeline, 'replied'), contacted),
    won: leads.filter(lead => isWon(lead, pipeline)).length,
    due: todayOrder(todaySections(leads, pipeline, today)).length,
  }
}

export function funnelRows(leads: readonly Lead[], pipeline: Pipeline) {
  const reached = pipeline.stages.map(({ id }) => reaching(leads, pipeline, id))
  return pipeline.stages.map(({ id, name }, at) => {
    const here = leads.filter(lead => lead.stageId === id)
    return {
      stageId: id,
      name,
      reached: reached[at]!,
      hereNow: here.filter(lead => lead.status === 'active').length,
      lostHere: here.filter(lead => lead.status === 'lost').length,
      step: at === 0 ? '–' : pct(reached[at]!, reached[at - 1]!),
      fromTop: pct(reached[at]!, reached[0]!),
    }
  })
}

/** The days that end with today, oldest first. */
export function sentPerDay(leads: readonly Lead[], today: string, days: number) {
  const rows = Array.from({ length: days }, (_, at) => ({
    date: addDays(today, at + 1 - days),
    first: 0,
    followUps: 0,
  }))
  const byDay = new Map(rows.map(row => [row.date, row]))
  for (const { sentAt } of leads)
    for (const [place, at] of [...sentAt].sort().entries()) {
      const row = byDay.get(localDay(at))
      if (row) row[place === 0 ? 'first' : 'followUps']++
    }
  return rows
}

const tally = (names: readonly string[]) => {
  const counts = new Map<string, number>()
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  return counts
}

export const lostReasonCounts = (leads: readonly Lead[], pipeline: Pipeline) =>
  [...tally(leads.flatMap(lead => (lead.status === 'lost' && lead.lostReasonId) || []))]
    .map(([id, count]) => ({
      name: pipeline.lostReasons.some(reason => reason.id === id) ? reasonName(pipeline, id) : id,
      count,
    }))
    .sort((one, other) => other.count - one.count || byText(one.name, other.name))

/** How many replies each message got, the first message first. */
export function replyTouchCounts(leads: readonly Lead[], { cadenceDays }: Pipeline): number[] {
  const touches = leads.flatMap(lead => lead.replyTouch || [])
  return Array.from(
    { length: Math.max(cadenceDays.length, ...touches) },
    (_, at) => touches.filter(touch => touch === at + 1).length,
  )
}

export function replyRateBy(leads: readonly Lead[], key: (lead: Lead) => string) {
  const contacted = leads.filter(lead => !['found', 'qualified'].includes(lead.stageId))
  const replied = tally(contacted.filter(lead => lead.stageId !== 'contacted').map(key))
  return [...tally(contacted.map(key))]
    .map(([label, count]) => ({
      label,
      contacted: count,
      replied: replied.get(label) ?? 0,
      rate: pct(replied.get(label) ?? 0, count),
    }))
    .sort((one, other) => other.contacted - one.contacted || byText(one.label, other.label))
}

export function goalProgress(leads: readonly Lead[], audiences: readonly AudienceRecord[]) {
  const sums = new Map<string, number>()
  for (const { outcome, audienceId } of leads) {
    if (outcome === null) continue
    const label = audienceName(audiences, audienceId)
    sums.set(label, (sums.get(label) ?? 0) + outcome)
  }
  const byAudience = [...sums]
    .map(([label, value]) => ({ label, value }))
    .sort((one, other) => other.value - one.value || byText(one.label, other.label))
  return { total: byAudience.reduce((sum, { value }) => sum + value, 0), byAudience }
}

/** Amounts of different currencies are never added. */
export function valueTotals(leads: readonly Lead[], pipeline: Pipeline) {
  const totals = (counted: readonly Lead[]) => {
    const sums = new Map<string, number>()
    for (const { valueCents, currency } of counted)
      if (valueCents !== null) sums.set(currency, (sums.get(currency) ?? 0) + valueCents)
    return [...sums]
      .map(([currency, valueCents]) => ({ currency, valueCents }))
      .sort((one, other) => byText(one.currency, other.currency))
  }
  const active = leads.filter(lead => lead.status === 'active')
  return {
    open: totals(active.filter(lead => !isWon(lead, pipeline))),
    won: totals(active.filter(lead => isWon(lead, pipeline))),
  }
}
