import { SelectField } from '../../components/fields/SelectField.tsx'
import { TimeSelect } from '../../components/fields/TimeSelect.tsx'
import { Section } from '../../components/Section.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { InitiativeSelect } from '../initiatives/embed.ts'
import styles from './composer.module.css'
import { firstTime, onDay, type PostDraft, scheduleDays, scheduleTimes } from './post-draft.ts'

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
                options={scheduleDays(now, timezone, time.day)}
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
      <InitiativeSelect missionId={missionId} onChange={id => onChange({ missionId: id })} />
    </>
  )
}
