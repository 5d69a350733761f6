import type { ContentProgram } from '@quorvane/api-server'
import { LESSON_DECISIONS, type LessonDecision, MOST_EVIDENCE } from '@quorvane/operating-contracts'
import type { FormEvent } from 'react'
import { Button } from '../../../components/Button.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import type { useContentDecisions, useContentProgramResults } from '../../../data/programs.data.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { linesOf } from './program-form.ts'
import styles from './programs.module.css'
import { accountName } from './reading-words.ts'

const START = {
  title: 'Next content decision',
  decision: 'collect_more' as LessonDecision,
  rationale: '',
  limitations: '',
  evidenceIds: [] as string[],
}
const drafts = ownDrafts<typeof START>('qv:content-lesson')
const OPTIONS = Object.entries(LESSON_DECISIONS).map(([value, label]) => ({ value, label }))

interface LessonFormProps {
  program: ContentProgram
  lessons: ReturnType<typeof useContentDecisions>
  readings: ReturnType<typeof useContentProgramResults>
  onFailure(message: string | null): void
}

export function LessonForm({ program, lessons, readings, onFailure }: LessonFormProps) {
  const { id: programId, versionId } = program
  // A new version takes nothing away from what was written but the readings that it can't cite.
  const draft = useOwnDraft(drafts, programId)
  const fields = draft.value ?? START
  const change = (part: Partial<typeof START>) => draft.write({ ...fields, ...part })
  const { results, loading } = readings
  const eligible = (results?.snapshots ?? []).filter(
    ({ programVersionId, status, population }) =>
      programVersionId === versionId && status === 'available' && population === 'organic',
  )
  // An ad may have begun since it was ticked.
  const cited = fields.evidenceIds.filter(id => eligible.some(reading => reading.id === id))
  const isFull = cited.length >= MOST_EVIDENCE

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!versionId || !cited.length || lessons.busy) return
    onFailure(null)
    const sent = draft.capture()
    try {
      await lessons.propose({
        version: 1,
        title: fields.title.trim(),
        programId,
        programVersionId: versionId,
        decision: fields.decision,
        evidenceIds: cited,
        rationale: fields.rationale.trim(),
        limitations: linesOf(fields.limitations),
        status: 'proposed',
      })
      const { title, decision } = fields
      sent.clearIfUnchanged({ ...START, title, decision })
    } catch (cause) {
      onFailure(failureMessage(cause, 'The learning was not saved.'))
    }
  }

  return (
    <form aria-label="Propose a lesson" className={styles.form} onSubmit={event => void submit(event)}>
      <header>
        <h3>Propose a lesson</h3>
      </header>
      <TextField
        label="Title"
        required
        maxLength={160}
        value={fields.title}
        onChange={({ target }) => change({ title: target.value })}
      />
      <SelectField
        label="Next decision"
        value={fields.decision}
        options={OPTIONS}
        onChange={decision => change({ decision: decision as LessonDecision })}
      />
      <TextArea
        label="Reasoning"
        required
        maxLength={8000}
        placeholder="What do the readings suggest, and what remains uncertain?"
        value={fields.rationale}
        onChange={({ target }) => change({ rationale: target.value })}
      />
      <TextArea
        label="Limitations, one per line"
        rows={2}
        placeholder="For example: small sample; different posting times"
        value={fields.limitations}
        onChange={({ target }) => change({ limitations: target.value })}
      />
      <fieldset className={styles.readings}>
        <legend>Saved readings to cite</legend>
        {eligible.map(({ id, capturedAt, ...reading }) => (
          <CheckField
            key={id}
            label={`${accountName(reading)} · ${formatDateTime(capturedAt)}`}
            checked={cited.includes(id)}
            disabled={isFull && !cited.includes(id)}
            onChange={isCited =>
              change({ evidenceIds: isCited ? [...cited, id] : cited.filter(one => one !== id) })
            }
          />
        ))}
        {!loading && !eligible.length && <p>No available organic reading matches this program version.</p>}
        {isFull && <p>A lesson can cite at most {MOST_EVIDENCE} readings.</p>}
      </fieldset>
      <footer>
        <Button
          type="submit"
          disabled={loading || results?.truncated || !versionId || !cited.length}
          busy={lessons.busy}
          busyLabel="Saving…"
        >
          Save proposed lesson
        </Button>
      </footer>
    </form>
  )
}
