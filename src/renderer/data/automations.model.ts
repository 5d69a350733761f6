import {
  type AutomationConfig,
  type BriefSchedule,
  builtInOf,
  splitTimes,
} from '@quorvane/operating-contracts'
import { formatClock } from '../lib/clock.ts'
import { deviceZone, otherClock } from '../lib/dates.ts'
import { describeSchedule } from './schedule.model.ts'

export const isOn = ({ status }: { status: string }) => status.toLowerCase() === 'active'

export const weekdayLabel = (day: string) => day.charAt(0).toUpperCase() + day.slice(1)

function describeBrief(brief: BriefSchedule): string {
  if (brief.cadence === 'weekly') return `Every ${weekdayLabel(brief.day)} at ${formatClock(brief.time)}`
  const { morning, evening } = splitTimes(brief.times)
  if (morning && evening) return `Every day at ${formatClock(morning)} and ${formatClock(evening)}`
  return morning ? `Every morning at ${formatClock(morning)}` : `Every evening at ${formatClock(evening!)}`
}

/** When an automation runs, in words; by the clock of `zone`, which is named where this device shows another time. */
export function triggerLabel(config: AutomationConfig, zone = deviceZone()): string {
  if (config.kind === 'reactive') return config.eventTypes.join(', ')
  const words = config.brief ? describeBrief(config.brief) : describeSchedule(config.cronExpression)
  return [words, otherClock(zone)].filter(Boolean).join(', ')
}

/** The same of a built-in agent: the one that answers events waits for customers, whatever those events are called. */
export const whenItWorks = (config: AutomationConfig, zone: string) =>
  config.kind === 'reactive' ? 'When customers write' : triggerLabel(config, zone)

/** What a built-in agent is for; none for the founder's own. */
export function builtInPurpose(config: AutomationConfig): string | null {
  switch (builtInOf(config)) {
    case 'library':
      return 'Keeps the Library current'
    case 'support':
      return 'Investigates customer support cases'
    case 'brief':
      return cadenceOf(config) === 'weekly' ? 'Writes your weekly brief' : 'Writes your brief'
    case null:
      return null
  }
}

export const cadenceOf = (config: AutomationConfig) =>
  config.kind === 'scheduled' && config.brief ? config.brief.cadence : null

/** When the next brief comes, for whoever has none yet; none while no agent writes any. */
export function briefTimes(agents: readonly { config: AutomationConfig; status: string }[], zone: string) {
  const agent = agents.find(one => cadenceOf(one.config) && isOn(one))
  return agent ? `${triggerLabel(agent.config, zone)}.` : null
}
