import { BRIEF_WEEKDAYS, type BriefSlot, joinTimes, splitTimes, turnOn } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { CheckField } from '../../components/fields/choices.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TimeSelect } from '../../components/fields/TimeSelect.tsx'
import { Switch } from '../../components/Switch.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useScheduleZone } from '../../data/account.data.ts'
import { weekdayLabel } from '../../data/automations.model.ts'
import { describeDays, EVERY_DAY, sameDays, WEEKDAYS, WORK_DAYS } from '../../data/schedule.model.ts'
import { QUARTER_HOURS } from '../../lib/clock.ts'
import { otherClock } from '../../lib/dates.ts'
import styles from './AutomationEditor.module.css'
import type { AutomationDraft } from './automation-draft.ts'

export interface DraftFieldsProps {
  draft: AutomationDraft
  onChange(draft: AutomationDraft): void
}

const REPEATS = [
  { value: 'every', label: 'Every day' },
  { value: 'work', label: 'Weekdays' },
  { value: 'custom', label: 'Custom' },
] as const

export function ScheduleFields({ draft, onChange }: DraftFieldsProps) {
  const { days, time, customCron } = draft
  const isEvery = sameDays(days, EVERY_DAY)
  const [choosesDays, setCustom] = useState(false)
  // Other days may also come with a newer version.
  const custom = choosesDays || !(isEvery || sameDays(days, WORK_DAYS))
  const change = (changed: Partial<AutomationDraft>) => onChange({ ...draft, customCron: null, ...changed })
  const pressed = customCron !== null ? '' : custom ? 'custom' : isEvery ? 'every' : 'work'

  function repeat(choice: string) {
    setCustom(choice === 'custom')
    if (choice !== 'custom') change({ days: choice === 'every' ? EVERY_DAY : WORK_DAYS })
    else if (customCron !== null) change({ days: [] })
  }
  function toggle(day: number) {
    setCustom(true)
    change({
      days: days.includes(day) ? days.filter(one => one !== day) : [...days, day].sort((a, b) => a - b),
    })
  }

  return (
    <>
      <Tabs label="Repeat" look="switch" tabs={REPEATS} value={pressed as 'every'} onChange={repeat} />
      {pressed === 'custom' && (
        <fieldset aria-label="Days" className={styles.days}>
          {WEEKDAYS.map((name, day) => (
            <Button key={name} size="small" aria-pressed={days.includes(day)} onClick={() => toggle(day)}>
              {name}
            </Button>
          ))}
        </fieldset>
      )}
      {pressed === 'custom' && days.length > 0 && <p className={styles.note}>{inWords(days)}</p>}
      <div className={styles.field}>
        <span className={styles.caption}>Time</span>
        <TimeSelect value={time} onChange={next => change({ time: next })} />
        <ClockNote />
      </div>
      {customCron !== null ? (
        <p className={styles.note}>Custom schedule set earlier. Choose how often it repeats to replace it.</p>
      ) : (
        days.length === 0 && <p className={styles.note}>Pick at least one day.</p>
      )}
    </>
  )
}

/** Whoever presses “Fri” while all are chosen takes it away. */
function inWords(days: number[]): string {
  const others = EVERY_DAY.filter(day => !days.includes(day))
  return others.length === 1 ? `Every day except ${describeDays(others)}` : describeDays(days)
}

/** Whose time of day it is, where this device shows another one. */
function ClockNote() {
  const clock = otherClock(useScheduleZone())
  return clock ? <p className={styles.note}>{clock}</p> : null
}

const SLOTS = [
  ['morning', 'Morning'],
  ['evening', 'Evening'],
] as const

const slotOptions = (slot: BriefSlot) =>
  QUARTER_HOURS.filter(time => (slot === 'morning' ? time < '12:00' : time >= '12:00'))

export function BriefScheduleFields({ draft, onChange, isMailed }: DraftFieldsProps & { isMailed: boolean }) {
  const { briefCadence, briefDay, briefTime, briefTimes, briefEmail } = draft
  const slots = splitTimes(briefTimes)
  const change = (changed: Partial<AutomationDraft>) => onChange({ ...draft, ...changed })
  /** Without a time the slot is turned off. */
  function setSlot(slot: BriefSlot, time: string | undefined) {
    const next = { ...slots, [slot]: time }
    const other = slot === 'morning' ? 'evening' : 'morning'
    const times = joinTimes(next.morning, next.evening, time ? slot : other)
    if (times.length) change({ briefTimes: times })
  }
  return (
    <>
      {briefCadence === 'weekly' ? (
        <>
          <SelectField
            label="Day"
            value={briefDay}
            onChange={day => change({ briefDay: BRIEF_WEEKDAYS.find(one => one === day)! })}
            options={BRIEF_WEEKDAYS.map(value => ({ value, label: weekdayLabel(value) }))}
          />
          <TimeSelect value={briefTime} onChange={time => change({ briefTime: time })} />
        </>
      ) : (
        <div className={styles.slots}>
          {SLOTS.map(([slot, label]) => {
            const time = slots[slot]
            return (
              <div key={slot}>
                <CheckField
                  label={label}
                  checked={Boolean(time)}
                  disabled={Boolean(time) && briefTimes.length === 1}
                  onChange={on =>
                    on ? change({ briefTimes: turnOn(briefTimes, slot) }) : setSlot(slot, undefined)
                  }
                />
                {time && (
                  <TimeSelect
                    value={time}
                    options={slotOptions(slot)}
                    onChange={next => setSlot(slot, next)}
                  />
                )}
              </div>
            )
          })}
        </div>
      )}
      <ClockNote />
      <div className={styles.row}>
        <span>Email me the brief</span>
        <Switch
          ariaLabel="Email me the brief"
          checked={briefEmail}
          onChange={email => change({ briefEmail: email })}
        />
      </div>
      {briefEmail && !isMailed && (
        <p className={styles.note}>No mail is set up here, so you read it under Brief.</p>
      )}
    </>
  )
}
