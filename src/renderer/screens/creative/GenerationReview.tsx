import type { CreativeGeneration, MediaRecord } from '@quorvane/api-server'
import { money } from '@quorvane/operating-contracts'
import { type ReactNode, useState } from 'react'
import { Button, LinkButton } from '../../components/Button.tsx'
import { ExpandableImage } from '../../components/ExpandableImage.tsx'
import { CheckField } from '../../components/fields/choices.tsx'
import { SeenText } from '../../components/SeenText.tsx'
import { useCreativeActions } from '../../data/creative.data.ts'
import { useFailure } from '../../data/drafts/late-failure.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { apiErrorMessage, isUnanswered } from '../../lib/errors.ts'
import { mediaSrc } from '../../lib/media-files.ts'
import { VideoPlayer } from '../video/embed.ts'
import { AssetPreview } from './AssetPreview.tsx'
import { GenerationFacts } from './GenerationFacts.tsx'
import { GenerationState } from './GenerationState.tsx'
import styles from './generation.module.css'
import { MaybeMade } from './MaybeMade.tsx'

const UNCONFIRMED =
  'fal has not confirmed this submission. Check your fal request history before creating another paid request.'

const UNDECIDED =
  'The decision could not be confirmed. Refresh this review to check its status before trying again.'

export interface GenerationReviewProps {
  generation: CreativeGeneration
  assets: MediaRecord[]
  /** Whether fal is connected. */
  connected: boolean
  closePath?: string
  /** Draws the finished video in a way of its own. */
  preview?(asset: MediaRecord): ReactNode
}

/** Everything that an approval of one paid video covers. Give it the generation's id as its key. */
export function GenerationReview(props: GenerationReviewProps) {
  const { generation, assets, connected, closePath = '/assets', preview } = props
  const { request, quote, state, mediaId, unconfirmedExecutionId } = generation
  const actions = useCreativeActions()
  const [deciding, setDeciding] = useState<'approve' | 'reject' | null>(null)
  const [reviewed, setReviewed] = useState(false)
  const [error, setError] = useFailure(`generation ${generation.id}`)
  const titleOf = (id: string) => assets.find(asset => asset.id === id)?.title
  const output = assets.find(({ id }) => id === mediaId)
  const cost = money(quote.estimatedCostCents, 'USD')
  const isBusy = actions.busy || deciding !== null

  async function decide(decision: 'approve' | 'reject') {
    if (isBusy || state !== 'Pending') return
    setError(null)
    setDeciding(decision)
    try {
      await actions.decide(generation, decision)
    } catch (cause) {
      // Refused for today's limit, it would be refused again for as long as nobody says so.
      setError(isUnanswered(cause) ? UNDECIDED : `${UNDECIDED} ${apiErrorMessage(cause)}`)
    } finally {
      setDeciding(null)
    }
  }
  async function refresh() {
    setError(null)
    await actions
      .refresh(generation.id)
      .catch(() => setError('The generation status could not be refreshed. Check your connection and retry.'))
  }

  return (
    <article className={styles.review} aria-label={request.title}>
      <header>
        <div>
          <h2>{request.title}</h2>
          <span className={styles.quiet}>
            {formatDateTime(generation.createdAt)}
            {state === 'Pending' && ' · Review before generation'}
          </span>
        </div>
        <GenerationState state={state} />
        <LinkButton to={closePath} variant="quiet" size="small">
          Close
        </LinkButton>
      </header>
      {output && (preview ? preview(output) : <Framed asset={output} />)}
      <h3>Prompt</h3>
      <p className={styles.prompt}>
        <SeenText prose text={request.prompt} />
      </p>
      <Shown label="Reference images" ids={request.referenceMediaIds}>
        {(id, index) => {
          const caption = `@Image${index + 1} · ${titleOf(id) ?? 'Reference image'}`
          return (
            <>
              <ExpandableImage src={mediaSrc(id)} alt={caption} loading="lazy" />
              {caption}
            </>
          )
        }}
      </Shown>
      <Shown label="Reference videos" ids={request.referenceVideoMediaIds}>
        {(id, index) => (
          <>
            <VideoPlayer src={mediaSrc(id)} />
            {`@Video${index + 1} · ${titleOf(id) ?? 'Reference video'}`}
          </>
        )}
      </Shown>
      <GenerationFacts
        generation={generation}
        parentTitle={request.parentMediaId && titleOf(request.parentMediaId)}
      />
      {generation.error && (
        <p role="alert" className={styles.error}>
          {generation.error}
        </p>
      )}
      {state === 'uncertain' && !unconfirmedExecutionId && <p className={styles.error}>{UNCONFIRMED}</p>}
      {unconfirmedExecutionId && <MaybeMade executionId={unconfirmedExecutionId}>{UNCONFIRMED}</MaybeMade>}
      {state === 'Pending' && (
        <CheckField
          label={`I reviewed this prompt, its references, and the estimated ${cost} fal charge.`}
          checked={reviewed}
          disabled={isBusy}
          onChange={setReviewed}
        />
      )}
      <div className={styles.actions}>
        {state === 'Pending' && (
          <>
            <Button
              variant="primary"
              disabled={!reviewed || !connected || isBusy}
              busy={deciding === 'approve'}
              busyLabel="Approving…"
              onClick={() => void decide('approve')}
            >
              Approve and generate
            </Button>
            <Button
              disabled={isBusy}
              busy={deciding === 'reject'}
              busyLabel="Rejecting…"
              onClick={() => void decide('reject')}
            >
              Reject
            </Button>
          </>
        )}
        {state !== 'uncertain' && (
          <>
            <Button disabled={isBusy} onClick={() => void refresh()}>
              Refresh status
            </Button>
            <LinkButton variant="quiet" to={`/assets/new?variant=${encodeURIComponent(generation.id)}`}>
              {mediaId ? 'Create variant' : 'Revise request'}
            </LinkButton>
          </>
        )}
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </article>
  )
}

const Framed = ({ asset }: { asset: MediaRecord }) => (
  <div className={styles.output}>
    <AssetPreview asset={asset} />
  </div>
)

function Shown(props: {
  label: string
  ids: string[] | undefined
  children(id: string, index: number): ReactNode
}) {
  if (!props.ids?.length) return null
  return (
    <>
      <h3>{props.label}</h3>
      <ul className={styles.references}>
        {props.ids.map((id, index) => (
          <li key={id}>{props.children(id, index)}</li>
        ))}
      </ul>
    </>
  )
}
