import { type FormEvent, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { useCreativeLibrary } from '../../../data/creative.data.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { useContentProgramActions } from '../../../data/programs.data.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { CreativeAssetPicker } from '../../creative/embed.ts'
import styles from './programs.module.css'

const EMPTY = {
  title: '',
  structure: '',
  brandDirection: '',
  criterion: '',
  tags: '',
  referenceMediaIds: [] as string[],
}
const formats = ownDrafts<typeof EMPTY>('qv:content-format')

/** How videos of one kind are built, and what each must hold to. */
export function FormatEditor() {
  const draft = useOwnDraft(formats, 'new')
  const fields = draft.value ?? EMPTY
  const library = useCreativeLibrary()
  const { saveFormat, busy } = useContentProgramActions()
  // A saved format can't be changed: its films would never have the footage that is on its way.
  const [adding, setAdding] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [isSaved, setIsSaved] = useState(false)
  function change(part: Partial<typeof EMPTY>) {
    setIsSaved(false)
    draft.write({ ...fields, ...part })
  }
  const text = (name: Exclude<keyof typeof EMPTY, 'referenceMediaIds'>) => ({
    value: fields[name],
    onChange: ({ target }: { target: { value: string } }) => change({ [name]: target.value }),
  })

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (busy || adding) return
    setError(null)
    setIsSaved(false)
    const sent = draft.capture()
    try {
      await saveFormat({
        title: fields.title.trim(),
        structure: fields.structure.trim(),
        brandDirection: fields.brandDirection.trim(),
        referenceMediaIds: fields.referenceMediaIds,
        tags: fields.tags
          .split(',')
          .map(tag => tag.trim())
          .filter(Boolean),
        criteria: [{ id: 'main-message', description: fields.criterion.trim(), blocking: true }],
      })
      sent.clearIfUnchanged()
      setIsSaved(true)
    } catch (cause) {
      setError(failureMessage(cause, 'The format could not be saved.'))
    }
  }

  return (
    <form aria-label="New content format" className={styles.form} onSubmit={event => void submit(event)}>
      <header>
        <h2>New content format</h2>
        <p>A shared structure and review standard for future videos.</p>
      </header>
      <TextField
        label="Format name"
        placeholder="Product walkthrough"
        required
        maxLength={160}
        {...text('title')}
      />
      <TextArea
        label="Structure"
        placeholder="Open with the problem, show a real workflow, close with the outcome."
        required
        {...text('structure')}
      />
      <TextArea
        label="Brand direction"
        placeholder="Voice, visuals, pacing and what to avoid."
        {...text('brandDirection')}
      />
      <TextField
        label="What must pass review?"
        placeholder="The product benefit is visible and accurate."
        required
        {...text('criterion')}
      />
      <TextField
        label="Asset tags (optional, comma-separated)"
        placeholder="demo, founder, product"
        hint="Agents look for assets with one of these words in their title, description or campaign label."
        {...text('tags')}
      />
      <CreativeAssetPicker
        assets={library.assets}
        selectedIds={fields.referenceMediaIds}
        onChange={referenceMediaIds => change({ referenceMediaIds })}
        onAdding={setAdding}
        title="Reusable source footage or images"
        description="Choose the visual examples this format can reuse."
        loading={library.loading}
        error={library.error}
        onRetry={library.retry}
      />
      {error && <Failed error={error} />}
      <footer>
        {isSaved && <span role="status">Format saved.</span>}
        <Button type="submit" disabled={adding} busy={busy} busyLabel="Saving…">
          Save format
        </Button>
      </footer>
    </form>
  )
}
