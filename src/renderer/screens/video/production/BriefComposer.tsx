import {
  type CreativeBrief,
  type EvidenceKind,
  LONGEST_PRODUCTION_SECONDS,
} from '@quorvane/operating-contracts'
import { type FormEvent, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { Section } from '../../../components/Section.tsx'
import { useCreativeLibrary } from '../../../data/creative.data.ts'
import { useCreativeRunActions } from '../../../data/creative-runs.data.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useScope } from '../../../lib/scope.ts'
import { useWorkspaceSwitcher } from '../../../lib/workspace.tsx'
import { CreativeAssetPicker } from '../../creative/embed.ts'
import { InitiativeSelect } from '../../initiatives/embed.ts'
import { ConnectFal } from '../ConnectFal.tsx'
import styles from './production.module.css'

const EVIDENCE: { value: EvidenceKind; label: string }[] = [
  { value: 'visual', label: 'Looking at video' },
  { value: 'script', label: 'Reading script' },
  { value: 'audio', label: 'Listening' },
  { value: 'motion', label: 'Watching motion' },
]

const EMPTY = {
  title: '',
  audience: '',
  message: '',
  callToAction: '',
  durationSeconds: 15,
  criterion: 'The main message is clear and the product is shown.',
  evidenceKind: 'visual' as EvidenceKind,
  referenceMediaIds: [] as string[],
  missionId: null as string | null,
}
const briefs = ownDrafts<typeof EMPTY>('qv:production-brief')

const briefOf = ({ criterion, evidenceKind, ...fields }: typeof EMPTY): CreativeBrief => ({
  version: 1,
  revision: 0,
  title: fields.title.trim(),
  audience: fields.audience.trim(),
  message: fields.message.trim(),
  callToAction: fields.callToAction.trim(),
  topic: '',
  durationSeconds: fields.durationSeconds,
  criteria: [{ id: 'primary-message', description: criterion.trim(), blocking: true, evidenceKind }],
  referenceMediaIds: fields.referenceMediaIds,
  referenceHashes: {},
  companySourceVersionIds: [],
  candidateProjectIds: [],
})

/** Starts a production from what the video should say, and to whom. */
export function BriefComposer({ onCreated }: { onCreated(runId: string): void }) {
  const draft = useOwnDraft(briefs, 'new')
  const fields = draft.value ?? EMPTY
  const library = useCreativeLibrary()
  const { create, resume, busy, error: sharedError } = useCreativeRunActions()
  const isHere = useScope()
  const { latestSlug } = useWorkspaceSwitcher()
  // One for all tries: what a lost answer already made isn't made again.
  const [requestKey, setRequestKey] = useState(() => crypto.randomUUID())
  const [submitting, setSubmitting] = useState(false)
  // Without the founder's own footage, its agent would ask for paid takes.
  const [adding, setAdding] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const change = (changed: Partial<typeof EMPTY>) => draft.write({ ...fields, ...changed })
  const written = [fields.title, fields.audience, fields.message, fields.criterion]
  const isComplete = written.every(text => text.trim())
  const isBusy = submitting || busy || adding

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!isComplete || isBusy) return
    const stillHere = isHere()
    const slug = latestSlug()
    setSubmitting(true)
    setError(null)
    try {
      const sent = draft.capture()
      const { runId } = await create(briefOf(fields), requestKey, fields.missionId ?? undefined)
      setRequestKey(crypto.randomUUID())
      sent.clearIfUnchanged()
      if (latestSlug() !== slug) return
      // One that could not start is started in its room.
      await resume(runId, 0).catch(() => {})
      if (stillHere()) onCreated(runId)
    } catch (cause) {
      if (stillHere()) setError(failureMessage(cause, 'The brief could not be created.'))
    } finally {
      setSubmitting(false)
    }
  }

  return (
    <Section label="Produce from a brief">
      <form className={styles.brief} onSubmit={submit}>
        <p className={styles.quiet}>Set the audience, message and success check for a new video.</p>
        <div className={styles.pair}>
          <TextField
            label="Video name"
            placeholder="A short product introduction"
            required
            maxLength={160}
            value={fields.title}
            onChange={event => change({ title: event.target.value })}
          />
          <TextField
            label="Audience"
            placeholder="People evaluating our product"
            required
            maxLength={4000}
            value={fields.audience}
            onChange={event => change({ audience: event.target.value })}
          />
        </div>
        <TextArea
          label="Main message"
          placeholder="What should a viewer understand after watching?"
          required
          rows={2}
          maxLength={10_000}
          value={fields.message}
          onChange={event => change({ message: event.target.value })}
        />
        <div className={styles.pair}>
          <TextField
            label="Call to action"
            placeholder="Visit the website"
            maxLength={2000}
            value={fields.callToAction}
            onChange={event => change({ callToAction: event.target.value })}
          />
          <TextField
            label="Length, seconds"
            type="number"
            required
            min={4}
            max={LONGEST_PRODUCTION_SECONDS}
            step={1}
            value={fields.durationSeconds || ''}
            onChange={event => change({ durationSeconds: Number(event.target.value) })}
          />
        </div>
        <div className={styles.pair}>
          <TextField
            label="What must be true of the result?"
            required
            maxLength={1000}
            value={fields.criterion}
            onChange={event => change({ criterion: event.target.value })}
          />
          <SelectField
            label="Check by"
            ariaLabel="Evidence type"
            value={fields.evidenceKind}
            options={EVIDENCE}
            onChange={value => change({ evidenceKind: value as EvidenceKind })}
          />
        </div>
        <InitiativeSelect missionId={fields.missionId} onChange={missionId => change({ missionId })} />
        <CreativeAssetPicker
          assets={library.assets}
          selectedIds={fields.referenceMediaIds}
          onChange={referenceMediaIds => change({ referenceMediaIds })}
          onAdding={setAdding}
          title="Reference images and footage"
          description="Optional footage and images to use or match."
          loading={library.loading}
          error={library.error}
          onRetry={library.retry}
        />
        <p className={styles.quiet}>
          Briefs produce portrait videos up to 60 seconds and 12 scenes. Manual projects support other formats
          and longer edits.
        </p>
        {library.needsFal && (
          <p className={styles.quiet}>
            <ConnectFal />
          </p>
        )}
        {(error ?? sharedError) && (
          <p role="alert" className={styles.error}>
            {error ?? sharedError}
          </p>
        )}
        <div className={styles.buttons}>
          <Button
            type="submit"
            variant="primary"
            disabled={!isComplete || isBusy}
            busy={submitting}
            busyLabel="Creating brief…"
          >
            Create brief and start
          </Button>
        </div>
      </form>
    </Section>
  )
}
