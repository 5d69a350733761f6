import type { VideoDocument } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea } from '../../../components/fields/TextField.tsx'
import { useInlineForm } from '../../../components/inline-form.ts'
import { useCreativeLibrary } from '../../../data/creative.data.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import type { CandidateCardProps, Revision } from './candidate-props.ts'
import styles from './production.module.css'

type Revised = Revision['field']
const NO_SOUNDTRACK = 'none'
/** They wait while another one is revised. */
const words = ownDrafts<string>('qv:candidate-words')

const textOf: Record<Revised, (document: VideoDocument) => string> = {
  hook: ({ script }) => script,
  caption: ({ scenes }) => scenes[0]?.caption ?? '',
  music: ({ soundtrackMediaId }) => soundtrackMediaId ?? NO_SOUNDTRACK,
}

/** The document as last read with one thing changed, so that whatever its agent did meanwhile stays. */
export function revised(document: VideoDocument, field: Revised, value: string): VideoDocument {
  if (field === 'hook') return { ...document, script: value }
  if (field === 'music') return { ...document, soundtrackMediaId: value === NO_SOUNDTRACK ? null : value }
  const [first, ...others] = document.scenes
  return first ? { ...document, scenes: [{ ...first, caption: value }, ...others] } : document
}

/** Changes one thing of a candidate without its editor. */
export function CandidateRevision(props: CandidateCardProps) {
  const { candidate, revision: open, onRevise } = props
  const { document } = candidate
  const start = (field: Revised) => onRevise({ candidateId: candidate.id, field })
  return (
    <>
      <div className={styles.buttons}>
        <Button size="small" onClick={() => start('hook')}>
          Revise hook
        </Button>
        <Button size="small" disabled={!document.scenes.length} onClick={() => start('caption')}>
          Revise caption
        </Button>
        <Button size="small" onClick={() => start('music')}>
          Revise music
        </Button>
      </div>
      {open && <RevisionForm key={open.field} {...props} open={open} />}
    </>
  )
}

function RevisionForm({ open, ...props }: CandidateCardProps & { open: Revision }) {
  const { busy, saving, onRevise, onSave } = props
  const { id, document } = props.candidate
  const draft = useOwnDraft(words, `${id} ${open.field}`)
  const saved = textOf[open.field](document)
  const value = draft.value ?? saved
  const { assets } = useCreativeLibrary()
  const close = () => {
    draft.clear()
    onRevise(null)
  }
  const form = useInlineForm<HTMLDivElement>(value === saved ? close : null)
  const sounds = assets
    .filter(({ mimeType }) => mimeType.startsWith('audio/'))
    .map(({ id, title }) => ({ value: id, label: title }))
  return (
    <div ref={form} className={styles.revision}>
      {open.field === 'music' ? (
        <SelectField
          label="Soundtrack"
          disabled={saving}
          value={value}
          options={[{ value: NO_SOUNDTRACK, label: 'No soundtrack' }, ...sounds]}
          onChange={next => draft.write(next)}
        />
      ) : (
        <TextArea
          label={open.field === 'hook' ? 'Hook script' : 'First caption'}
          maxLength={open.field === 'hook' ? 20_000 : 300}
          disabled={saving}
          value={value}
          onChange={event => draft.write(event.target.value)}
        />
      )}
      <div className={styles.buttons}>
        <Button
          size="small"
          disabled={busy}
          busy={saving}
          busyLabel="Saving…"
          onClick={() => onSave(revised(document, open.field, value), draft.clear)}
        >
          Save revision
        </Button>
        <Button size="small" variant="quiet" onClick={close}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
