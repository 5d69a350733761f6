import type { ContentProgram } from '@quorvane/api-server'
import { heldTopic } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { setFailure, useFailure } from '../../../data/drafts/late-failure.ts'
import { programFailure } from '../../../data/programs.data.ts'
import { describeSchedule } from '../../../data/schedule.model.ts'
import { ProgramState } from './ProgramState.tsx'
import type { ProgramEditing } from './program-form.ts'
import styles from './programs.module.css'

type NextState = Parameters<ProgramEditing['setState']>[2]

const placeOf = (programId: string) => `schedule ${programId}`
/** What was missing to activate it may stand in the form that was just saved. */
export const scheduleMended = (programId: string) => setFailure(placeOf(programId), null)

/** When the program produces, and the founder's say in it. */
export function ProgramSchedule({ program, editor }: { program: ContentProgram; editor: ProgramEditing }) {
  const { id, runtimeTopicCursor, document } = program
  const { topics, cronExpression, timezone, state } = document
  const [error, setError] = useFailure(placeOf(id))
  const isBusy = editor.busy || editor.saving
  const destinations = (state === 'active' ? document : editor.document).destinations.length
  const held = heldTopic(topics, runtimeTopicCursor)

  async function change(next: NextState) {
    setError(null)
    let { revision } = document
    // What stands in the form is what the founder means to activate.
    if (next === 'active' && editor.isDirty) {
      const saved = await editor.save()
      if (!saved) return setError('Your changes could not be saved, so the program was not activated.')
      revision = saved.document.revision
    }
    const changed = await editor.act(
      () =>
        editor.setState(id, revision, next).catch(cause => {
          setError(programFailure(cause))
          throw cause
        }),
      '',
    )
    // Said here, not at the form.
    if (!changed) editor.setError(null)
  }

  const button = (label: string, next: NextState, isPrimary = false) => (
    <Button
      variant={isPrimary ? 'primary' : 'secondary'}
      disabled={isBusy || (next === 'active' && !destinations)}
      onClick={() => void change(next)}
    >
      {label}
    </Button>
  )
  return (
    <Section label="Production schedule" name="Program schedule" right={<ProgramState state={state} />}>
      <Facts>
        <Fact label="Cadence">
          {describeSchedule(cronExpression)}{' '}
          <span className={styles.quiet}>{`${cronExpression} · ${timezone}`}</span>
        </Fact>
        {held && (
          <Fact label="Held topic">
            <b>{held}</b>
          </Fact>
        )}
        <Fact label="Publishing destinations">{destinations}</Fact>
      </Facts>
      {!destinations && state !== 'ended' && (
        <p className={styles.note}>Add a verified publishing account to activate this draft.</p>
      )}
      {error && <Failed error={error} />}
      <div className={styles.buttons}>
        {(state === 'draft' || state === 'paused') && button('Activate', 'active', true)}
        {state === 'active' && button('Pause', 'paused')}
        {(state === 'active' || state === 'paused') && button('End', 'ended')}
      </div>
    </Section>
  )
}
