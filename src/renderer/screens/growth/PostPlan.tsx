import { SelectField } from '../../components/fields/SelectField.tsx'
import { TimeSelect } from '../../components/fields/TimeSelect.tsx'
import { Section } from '../../components/Section.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useMissions } from '../../data/mission-board.data.ts'
import styles from './composer.module.css'
import { firstTime, onDay, type PostDraft, scheduleDays, scheduleTimes } from './post-draft.ts'

const NONE = 'none'

/** When a post goes out, and for which initiative. */
export function PostPlan({
  draft: { time, missionId },
  timezone,
  onChange,
}: {
  draft: PostDraft
  timezone: string
  onChange(part: Partial<PostDraft>): void
}) {
  const missions = useMissions()
  const now = Date.now()
  return (
    <>
      <Section label="When">
        <div className={styles.when}>
          <Tabs
            look="switch"
            label="When"
            value={time.kind}
            tabs={[
              { value: 'on_approval', label: 'On approval' },
              { value: 'at', label: 'At' },
            ]}
            onChange={kind =>
              onChange({ time: kind === 'at' ? firstTime(now, timezone) : { kind: 'on_approval' } })
            }
          />
          {time.kind === 'at' && (
            <>
              <SelectField
                label="Day"
                value={time.day}
                options={scheduleDays(now, timezone)}
                onChange={day => onChange({ time: onDay(day, time.time, now, timezone) })}
              />
              <TimeSelect
                value={time.time}
                options={scheduleTimes(time.day, now, timezone)}
                onChange={next => onChange({ time: { ...time, time: next } })}
              />
              <p className={styles.quiet}>{timezone}</p>
            </>
          )}
        </div>
      </Section>
      <SelectField
        label="Initiative"
        value={missionId ?? NONE}
        options={[
          { value: NONE, label: 'None' },
          ...missions.map(({ id, title }) => ({ value: id, label: title })),
        ]}
        onChange={id => onChange({ missionId: id === NONE ? null : id })}
      />
    </>
  )
}
