// Which leads are in view and what the founder should do with them today, computed from the one read.
import type { SalesLead, SalesLeadSummary, SalesPipelineDocument } from '@quorvane/api-server'
import { dayIn, daysBetween } from '@quorvane/operating-contracts'
import { type AudienceRecord, isWon } from '../../data/sales.model.ts'
import { deviceZone, formatDate, formatDateTime } from '../../lib/dates.ts'
import type { Tone } from '../../lib/tone.ts'

export type Lead = SalesLeadSummary
export type Pipeline = SalesPipelineDocument

/** What they wrote last; before it, that it was answered, or that the last letter to them did not arrive. */
export const latestReply = ({ lastReply, unansweredReply, sentAt, notDelivered }: Lead) =>
  lastReply && !unansweredReply && sentAt.length
    ? `${notDelivered ?? `Answered ${formatDate(sentAt.at(-1)!)}`} · ${lastReply}`
    : (lastReply ?? notDelivered ?? null)

/** All that they wrote since they were last answered: many send several short messages. */
export const unansweredWords = ({ activities }: Pick<SalesLead, 'activities'>) =>
  activities
    .slice(activities.findLastIndex(({ kind }) => kind === 'sent') + 1)
    .flatMap(({ kind, text }) => (kind === 'reply' ? text : []))
    .join('\n\n')

/** When the last message went out, and about what. */
export function lastSent({ activities }: Pick<SalesLead, 'activities'>): string | null {
  const sent = activities.findLast(({ kind }) => kind === 'sent')
  return sent ? [`Sent ${formatDateTime(sent.at)}`, sent.subject].filter(Boolean).join(' · ') : null
}

export interface LeadFilters {
  audienceId?: string | null
  audienceIds?: ReadonlySet<string> | null
  source?: string | null
  /** By text field; an empty text means all. */
  fields?: Record<string, string>
}

export const filterLeads = (leads: readonly Lead[], filters: LeadFilters): Lead[] =>
  leads.filter(
    lead =>
      !lead.archived &&
      (!filters.audienceId || lead.audienceId === filters.audienceId) &&
      (!filters.audienceIds || (lead.audienceId !== null && filters.audienceIds.has(lead.audienceId))) &&
      (!filters.source || lead.source.label === filters.source) &&
      Object.entries(filters.fields ?? {}).every(([id, value]) => !value || lead.fields[id] === value),
  )

const inOrder = (texts: Iterable<string>) => [...new Set(texts)].filter(Boolean).sort(byText)
export const byText = (one: string, other: string) => one.localeCompare(other)

/** What the filters offer: only what some lead has. */
export function filterOptions(leads: readonly Lead[], pipeline: Pipeline) {
  const live = leads.filter(lead => !lead.archived)
  const textsOf = (id: string) =>
    inOrder(live.flatMap(({ fields }) => (typeof fields[id] === 'string' ? [fields[id]] : [])))
  return {
    sources: inOrder(live.map(lead => lead.source.label)),
    fields: Object.fromEntries(
      pipeline.fields.filter(field => field.type === 'text').map(({ id }) => [id, textsOf(id)]),
    ),
  }
}

/** The category that the founder works in; empty texts mean all. */
export interface SalesFocus {
  category: string
  subcategory: string
}
export const NO_FOCUS: SalesFocus = { category: '', subcategory: '' }

export interface SalesCategory {
  name: string
  subcategories: string[]
}

export function salesCategories(audiences: readonly AudienceRecord[]): SalesCategory[] {
  const live = audiences.map(({ document }) => document).filter(document => !document.archived)
  return inOrder(live.map(document => document.category)).map(name => ({
    name,
    subcategories: inOrder(
      live.filter(({ category }) => category === name).map(({ subcategory }) => subcategory),
    ),
  }))
}

/** What is left of a stored choice once its category has gone. */
export function settleFocus(categories: readonly SalesCategory[], focus: SalesFocus): SalesFocus {
  const category = categories.find(({ name }) => name === focus.category)
  if (!category) return NO_FOCUS
  return category.subcategories.includes(focus.subcategory) ? focus : { ...focus, subcategory: '' }
}

export const audiencesInFocus = (
  audiences: readonly AudienceRecord[],
  { category, subcategory }: SalesFocus,
): AudienceRecord[] =>
  audiences.filter(
    ({ document }) =>
      !document.archived &&
      (!category || document.category === category) &&
      (!subcategory || document.subcategory === subcategory),
  )

/** -1 for a stage that the pipeline no longer has. */
export const stageIndex = ({ stages }: Pipeline, id: string) => stages.findIndex(stage => stage.id === id)

const isDue = ({ dueDate }: Lead, today: string) => dueDate !== null && dueDate <= today
const byFit = (one: Lead, other: Lead) => (other.fit ?? -1) - (one.fit ?? -1)
const byDueDay = (one: Lead, other: Lead) =>
  one.dueDate === other.dueDate ? 0 : one.dueDate! < other.dueDate! ? -1 : 1

export function todaySections(leads: readonly Lead[], pipeline: Pipeline, today: string) {
  const open = leads.filter(lead => lead.status === 'active' && !isWon(lead, pipeline))
  const inStage = (id: string) => open.filter(lead => lead.stageId === id)
  const replied = stageIndex(pipeline, 'replied')
  return {
    replies: open
      .filter(lead => stageIndex(pipeline, lead.stageId) >= replied && isDue(lead, today))
      .sort(
        (one, other) =>
          Number(other.unansweredReply) - Number(one.unansweredReply) ||
          byDueDay(one, other) ||
          byFit(one, other),
      ),
    followUps: inStage('contacted')
      .filter(lead => isDue(lead, today))
      .sort((one, other) => byDueDay(one, other) || byFit(one, other)),
    firstMessages: inStage('qualified').sort(byFit),
    newFinds: inStage('found').sort(byFit),
  }
}
export type TodaySections = ReturnType<typeof todaySections>

export const todayOrder = ({ replies, followUps, firstMessages, newFinds }: TodaySections) =>
  [...replies, ...followUps, ...firstMessages, ...newFinds].map(lead => lead.id)

/** Every message was sent, and the last wait is over. */
export const canMarkNoResponse = (lead: Lead, { cadenceDays }: Pipeline, today: string) =>
  lead.status === 'active' &&
  lead.stageId === 'contacted' &&
  lead.touches >= cadenceDays.length &&
  isDue(lead, today)

/** The calendar day of an instant on this device. */
export const localDay = (at: string | Date) => dayIn(new Date(at), deviceZone())

export const daysInStage = ({ stageSince }: Pick<Lead, 'stageSince'>, today: string) =>
  Math.max(0, daysBetween(localDay(stageSince), today))

export interface DueLabel {
  text: string
  tone: Tone
  /** Asks the founder to act. */
  calls?: true
}

type Standing = Pick<Lead, 'status' | 'stageId' | 'dueDate'>

export const WON = 'Won'

export function dueLabel(lead: Standing, pipeline: Pipeline, today: string): DueLabel | null {
  if (lead.status === 'lost') return { text: 'Lost', tone: 'crit' }
  if (isWon(lead, pipeline)) return { text: WON, tone: 'ok' }
  if (lead.stageId === 'found') return { text: 'To review', tone: 'amb', calls: true }
  if (lead.stageId === 'qualified') return { text: 'Ready to send', tone: 'amb', calls: true }
  if (!lead.dueDate) return null
  const days = daysBetween(today, lead.dueDate)
  if (days < 0) return { text: `Overdue ${-days}d`, tone: 'crit' }
  return days === 0 ? { text: 'Due today', tone: 'amb' } : { text: `In ${days}d`, tone: 'dim' }
}

export const leadStatus = (lead: Lead, pipeline: Pipeline) =>
  lead.status === 'lost' ? 'lost' : isWon(lead, pipeline) ? 'won' : 'active'
