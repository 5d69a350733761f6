import type { CreativeGeneration } from '@quorvane/api-server'
import { money } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { Fact, Facts } from '../../components/Facts.tsx'
import words from '../../components/words.module.css'
import { modeLabels } from '../../data/creative.model.ts'
import styles from './generation.module.css'

const MODELS: Record<string, string> = {
  'seedance-2.5': 'Seedance 2.5',
  'seedance-2.0-fast': 'Seedance 2.0 Fast',
}

/** What a paid video costs and how it is made. A model that this version doesn't know keeps its own name. */
export function GenerationFacts(props: { generation: CreativeGeneration; parentTitle?: string | undefined }) {
  const { request, quote, missionId } = props.generation
  const { inputVideoDurationSeconds: input, billableDurationSeconds: billed } = quote
  return (
    <>
      <Facts>
        <Fact label="Estimated fal cost">{money(quote.estimatedCostCents, 'USD')} USD</Fact>
        <Fact label="Model">{MODELS[request.model] ?? request.model}</Fact>
        <Fact label="Mode">{modeLabels[request.mode]}</Fact>
        <Fact label="Duration">{request.durationSeconds} seconds</Fact>
        <Fact label="Resolution">{request.resolution}</Fact>
        {input ? <Fact label="Input video">{input.toFixed(2)} seconds</Fact> : null}
        {input && billed ? (
          <Fact label="Billable duration">{billed.toFixed(2)} seconds (input + output)</Fact>
        ) : null}
        <Fact label="Aspect ratio">
          {request.mode === 'image-to-video' ? 'Follows starting image' : request.aspectRatio}
        </Fact>
        <Fact label="Audio">{request.generateAudio ? 'On' : 'Off'}</Fact>
        {request.campaignLabel && <Fact label="Campaign">{request.campaignLabel}</Fact>}
        {missionId && (
          <Fact label="Initiative">
            <Link to={`/initiatives/${encodeURIComponent(missionId)}`} className={words.link}>
              Open initiative
            </Link>
          </Fact>
        )}
        {request.parentMediaId && <Fact label="Variant of">{props.parentTitle ?? 'Saved asset'}</Fact>}
      </Facts>
      <p className={styles.quiet}>
        {quote.basis} Pricing checked {quote.pricedAt}.
      </p>
    </>
  )
}
