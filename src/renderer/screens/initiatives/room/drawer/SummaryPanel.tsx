import type { Verdict } from '@quorvane/api-server'
import { Button } from '../../../../components/Button.tsx'
import { Chip } from '../../../../components/Chip.tsx'
import { ComposerTextarea } from '../../../../components/ComposerTextarea.tsx'
import { useInlineForm } from '../../../../components/inline-form.ts'
import { StudioSelect } from '../../../../components/StudioSelect.tsx'
import { hasEnded } from '../../../../data/builds.model.ts'
import type { InitiativeStage } from '../../../../data/initiatives.model.ts'
import { sessionAgentLabel, sessionModelLabel } from '../../../../data/session-models.ts'
import { cancelledBuilds } from '../cancelled-builds.ts'
import { useInRoom } from '../in-room.ts'
import styles from './drawer.module.css'
import type { VerdictState } from './verdict.ts'

const STAGES: InitiativeStage[] = ['Plan', 'Execute', 'Release', 'Observe']

export function SummaryPanel({ verdict }: { verdict: VerdictState }) {
  const { author, stage, outcome, nonGoals, builds } = useInRoom().mission
  // Those that were delivered are accepted.
  const unfinished = builds.filter(build => !hasEnded(build) && build.status !== 'READY_FOR_REVIEW')
  return (
    <>
      {author && (
        <p className={styles.dim}>
          {sessionAgentLabel(author.engine)} · {sessionModelLabel(author.model)}
        </p>
      )}
      <StageTrack stage={stage} />
      <section id="initiative-signals" aria-label="Desired outcome" className={styles.tile}>
        <h3>Desired outcome</h3>
        <p>{outcome || 'No outcome has been agreed yet.'}</p>
        {nonGoals.length > 0 && (
          <div className={styles.chips}>
            {nonGoals.map(one => (
              <Chip key={one} tone="dim">
                Not: {one}
              </Chip>
            ))}
          </div>
        )}
      </section>
      {verdict.note && (
        <p role="status" className={styles.verdictNote}>
          {verdict.note}
        </p>
      )}
      {verdict.open && <VerdictForm verdict={verdict} ends={cancelledBuilds(unfinished)} />}
    </>
  )
}

function StageTrack({ stage }: { stage: InitiativeStage }) {
  const at = STAGES.indexOf(stage)
  return (
    <ol aria-label="Stage" className={styles.track}>
      {STAGES.map((name, index) => (
        <li key={name} aria-current={index === at ? 'step' : undefined} data-passed={index < at || undefined}>
          {name}
        </li>
      ))}
    </ol>
  )
}

const VERDICTS: { value: Verdict; label: string }[] = [
  { value: 'met', label: 'Met' },
  { value: 'not_met', label: 'Not met' },
  { value: 'inconclusive', label: 'Inconclusive' },
]

const VerdictForm = ({ verdict, ends }: { verdict: VerdictState; ends: string }) => (
  <form
    ref={useInlineForm<HTMLFormElement>(verdict.close)}
    className={styles.tile}
    onSubmit={event => {
      event.preventDefault()
      void verdict.record()
    }}
  >
    <h3>Verdict</h3>
    <StudioSelect
      ariaLabel="Verdict"
      value={verdict.chosen}
      options={VERDICTS}
      onChange={value => verdict.choose(VERDICTS.find(one => one.value === value)!.value)}
    />
    <ComposerTextarea
      aria-label="Verdict summary"
      placeholder="What the readings showed"
      maxLength={1500}
      value={verdict.summary}
      onChange={event => verdict.setSummary(event.target.value)}
      className={styles.writing}
    />
    {ends && <p className={styles.small}>{ends}</p>}
    {verdict.error && (
      <p role="alert" className={styles.error}>
        {verdict.error}
      </p>
    )}
    <footer>
      <Button onClick={verdict.close}>Keep observing</Button>
      <Button type="submit" variant="primary" disabled={!verdict.summary.trim()} busy={verdict.recording}>
        Record verdict
      </Button>
    </footer>
  </form>
)
