// The editor's working copy. It becomes a configuration only when it is saved.
import type { AutomationRecord } from '@quorvane/api-server'
import {
  type AutomationConfig,
  type BriefWeekday,
  briefCron,
  builtInOf,
  weeklyBriefCron,
} from '@quorvane/operating-contracts'
import { isOn } from '../../data/automations.model.ts'
import { EVERY_DAY, parseSchedule, scheduleCron } from '../../data/schedule.model.ts'
import { sessionDefaults } from '../../data/session-models.ts'

export interface AutomationDraft {
  /** Absent until the first save. */
  id?: string
  revision: number
  kind: AutomationConfig['kind']
  name: string
  engine: AutomationConfig['engine']
  model: string
  /** Since it was opened, be it the tool that it had. */
  toolChosen: boolean
  guidance: string
  enabled: boolean
  /** The library agent's marker, sent back as it came. */
  library?: unknown
  support: boolean
  bugBuildLimit: number | null
  brief: boolean
  briefCadence: 'daily' | 'weekly'
  briefTimes: string[]
  briefDay: BriefWeekday
  briefTime: string
  briefEmail: boolean
  days: number[]
  time: string
  /** A saved schedule that can't be said in words here, kept until it is replaced. */
  customCron: string | null
  connectionId: string
  eventSource: string
  eventTypes: string[]
  eventTypesText: string
  salesRecordId: string
  metricsEnabled: boolean
  metricIds: string[]
  rotateSigningSecret: boolean
}

export const newDraft = (kind: AutomationDraft['kind']): AutomationDraft => ({
  revision: 0,
  kind,
  name: '',
  ...sessionDefaults('claude', 'basic'),
  toolChosen: false,
  guidance: '',
  enabled: false,
  support: false,
  bugBuildLimit: null,
  brief: false,
  briefCadence: 'daily',
  briefTimes: ['07:00'],
  briefDay: 'monday',
  briefTime: '08:00',
  briefEmail: true,
  days: EVERY_DAY,
  time: '08:00',
  customCron: null,
  connectionId: '',
  eventSource: '',
  eventTypes: [],
  eventTypesText: '',
  salesRecordId: '',
  metricsEnabled: false,
  metricIds: [],
  rotateSigningSecret: false,
})

export function editDraft(record: AutomationRecord): AutomationDraft {
  const { config } = record
  return {
    ...newDraft(config.kind),
    id: record.id,
    revision: record.revision,
    enabled: isOn(record),
    name: config.name,
    engine: config.engine,
    model: config.model,
    guidance: config.guidance,
    salesRecordId: config.salesRecordId ?? '',
    metricsEnabled: Boolean(config.metrics),
    metricIds: config.metrics?.metricIds ?? [],
    ...(config.kind === 'reactive' ? eventsOf(config) : scheduleOf(config)),
  }
}

const eventsOf = (config: Extract<AutomationConfig, { kind: 'reactive' }>): Partial<AutomationDraft> => ({
  support: Boolean(config.support),
  bugBuildLimit: config.support?.bugBuilds?.dailyLimit ?? null,
  connectionId: config.connectionId ?? '',
  eventSource: config.eventSource,
  eventTypes: [...config.eventTypes],
  eventTypesText: config.eventTypes.join(', '),
})

function scheduleOf(config: Extract<AutomationConfig, { kind: 'scheduled' }>): Partial<AutomationDraft> {
  const schedule = parseSchedule(config.cronExpression) ?? { days: [], customCron: config.cronExpression }
  const { brief } = config
  if (builtInOf(config) === 'library') return { ...schedule, library: config.library }
  if (!brief) return schedule
  const common = { ...schedule, brief: true, briefCadence: brief.cadence, briefEmail: brief.email }
  return brief.cadence === 'weekly'
    ? { ...common, briefDay: brief.day, briefTime: brief.time }
    : { ...common, briefTimes: [...brief.times] }
}

export function toConfig(draft: AutomationDraft): AutomationConfig {
  const common = {
    version: 2 as const,
    name: draft.name.trim(),
    engine: draft.engine,
    model: draft.model,
    guidance: draft.guidance.trim(),
    ...(draft.salesRecordId && { salesRecordId: draft.salesRecordId }),
    ...(draft.metricsEnabled && { metrics: { metricIds: draft.metricIds } }),
  }
  if (draft.kind === 'reactive')
    return {
      ...common,
      kind: 'reactive',
      eventSource: draft.eventSource.trim(),
      eventTypes: typesOf(draft),
      ...(draft.connectionId && { connectionId: draft.connectionId }),
      ...(draft.support && {
        support: {
          version: 1 as const,
          ...(draft.bugBuildLimit && { bugBuilds: { dailyLimit: draft.bugBuildLimit } }),
        },
      }),
    }
  return { ...common, kind: 'scheduled', ...whenOf(draft) }
}

function whenOf(draft: AutomationDraft) {
  const { briefDay: day, briefTime: time, briefTimes: times, briefEmail: email } = draft
  if (draft.brief)
    return draft.briefCadence === 'weekly'
      ? {
          cronExpression: weeklyBriefCron(day, time),
          brief: { version: 1 as const, cadence: 'weekly' as const, day, time, email },
        }
      : {
          cronExpression: briefCron(times),
          brief: { version: 1 as const, cadence: 'daily' as const, times, email },
        }
  return {
    cronExpression: draft.customCron ?? scheduleCron(draft),
    ...(draft.library !== undefined && { library: draft.library }),
  }
}

/** The support agent's types stay as they came; so do those ticked for a source. */
function typesOf({ connectionId, support, eventTypes, eventTypesText }: AutomationDraft): string[] {
  const types = connectionId || support ? eventTypes : eventTypesText.split(',')
  return [...new Set(types.map(type => type.trim()).filter(Boolean))]
}

export const isBuiltIn = ({ library, support, brief }: AutomationDraft) =>
  library !== undefined || support || brief

export function isValid(draft: AutomationDraft): boolean {
  if (!draft.name.trim() || !draft.guidance.trim()) return false
  if (draft.metricsEnabled && !draft.metricIds.length) return false
  if (draft.kind === 'reactive') return Boolean(draft.eventSource.trim()) && typesOf(draft).length > 0
  if (draft.brief) return draft.briefCadence === 'weekly' || draft.briefTimes.length > 0
  return draft.customCron !== null || draft.days.length > 0
}
