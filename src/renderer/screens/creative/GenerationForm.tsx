import type { CreativeGeneration } from '@quorvane/api-server'
import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import { money } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../components/fields/TextField.tsx'
import words from '../../components/words.module.css'
import type { CreativeLibraryState } from '../../data/creative.data.ts'
import { useMissions } from '../../data/mission-board.data.ts'
import styles from './generation.module.css'
import { References } from './References.tsx'
import { useGenerationRequest } from './use-generation-request.ts'
import { VideoSettings } from './VideoSettings.tsx'

const STANDALONE = 'none'

export interface GenerationFormProps {
  library: Pick<CreativeLibraryState, 'connected' | 'models' | 'assets'>
  /** The earlier one that this varies. */
  variant?: CreativeGeneration | undefined
  initialRequest?: Partial<MediaGenerationRequest> | undefined
  /** Under which an unsent request is kept. */
  draftStorageKey?: string | null
  /** As a take of a scene: its project says where it belongs. */
  studio?: boolean
  onProposed(id: string): void
}

/** Asks for one paid video: estimates it, and puts it before the founder for approval. */
export function GenerationForm({ studio = false, ...opened }: GenerationFormProps) {
  const form = useGenerationRequest(opened)
  const { request, change, quote, busy } = form
  const { library, variant } = opened
  const initiatives = useMissions().map(({ id, title }) => ({ value: id, label: title }))
  return (
    <form
      className={styles.form}
      onSubmit={event => {
        event.preventDefault()
        if (!busy && library.connected) form.propose()
      }}
    >
      {variant && (
        <p>
          {variant.mediaId ? 'Variant' : 'Revision'} of{' '}
          <Link to={`/assets?generation=${encodeURIComponent(variant.id)}`} className={words.link}>
            {variant.request.title}
          </Link>
          .
        </p>
      )}
      <TextField
        label="Title"
        placeholder="A name for this creative"
        autoFocus={!studio && !variant}
        maxLength={160}
        required
        disabled={busy}
        value={request.title}
        onChange={event => change({ title: event.target.value })}
      />
      <TextArea
        label="Prompt"
        placeholder="Describe the scene, action, camera movement, visual style, and audio."
        maxLength={10_000}
        required
        disabled={busy}
        value={request.prompt}
        onChange={event => change({ prompt: event.target.value })}
      />
      {!studio && (
        <div className={styles.pair}>
          <TextField
            label="Campaign label"
            placeholder="Optional"
            aria-description="Optional"
            maxLength={160}
            disabled={busy}
            value={request.campaignLabel ?? ''}
            onChange={event => change({ campaignLabel: event.target.value || undefined })}
          />
          <SelectField
            label="Initiative"
            ariaLabel="Initiative for generated video"
            disabled={busy}
            value={request.missionId ?? STANDALONE}
            options={[{ value: STANDALONE, label: 'Standalone asset' }, ...initiatives]}
            onChange={id => change({ missionId: id === STANDALONE ? undefined : id })}
          />
        </div>
      )}
      <VideoSettings request={request} models={library.models} disabled={busy} onChange={change} />
      {(studio || request.mode !== 'text-to-video') && <References form={form} assets={library.assets} />}
      <div className={styles.actions}>
        <Button
          type="submit"
          variant="primary"
          disabled={busy || !library.connected}
          busy={form.preparing === 'proposal'}
          busyLabel="Preparing review…"
        >
          Review generation
        </Button>
        <Button
          disabled={busy}
          busy={form.preparing === 'quote'}
          busyLabel="Estimating…"
          onClick={form.estimate}
        >
          Estimate cost
        </Button>
        {quote && (
          <span role="status">
            Estimated fal cost: {money(quote.estimatedCostCents, 'USD')}. Final billing may vary.
          </span>
        )}
      </div>
      {quote && (
        <p className={styles.quiet}>
          {quote.basis} Pricing checked {quote.pricedAt}.
        </p>
      )}
      {form.error && (
        <p role="alert" className={styles.error}>
          {form.error}
        </p>
      )}
    </form>
  )
}
