import {
  ASPECT_RATIOS,
  type GenerationMode,
  longestGeneration,
  type MediaGenerationModel,
  type MediaGenerationRequest,
  SHORTEST_GENERATION_SECONDS,
} from '@quorvane/operating-contracts'
import { CheckField } from '../../components/fields/choices.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { Section } from '../../components/Section.tsx'
import { modeLabels } from '../../data/creative.model.ts'
import styles from './generation.module.css'

const SHAPES: Record<MediaGenerationRequest['aspectRatio'], string> = {
  '9:16': '9:16 portrait',
  '16:9': '16:9 landscape',
  '1:1': '1:1 square',
}
const FOLLOWS = [{ value: 'image', label: 'Follows starting image' }]

/** What a choice of the model brings with it. */
const withModel = (model: string, { durationSeconds }: MediaGenerationRequest) =>
  model === 'seedance-2.0-fast'
    ? { model, durationSeconds: Math.min(durationSeconds, 15), resolution: '720p' }
    : { model }

/** A mode keeps only the references that it can use. */
export const withMode = (
  mode: GenerationMode,
  { referenceMediaIds, referenceVideoMediaIds }: MediaGenerationRequest,
): Partial<MediaGenerationRequest> => ({
  mode,
  referenceVideoMediaIds: mode === 'reference-to-video' ? referenceVideoMediaIds : undefined,
  referenceMediaIds:
    { 'text-to-video': [], 'image-to-video': referenceMediaIds.slice(0, 1) }[mode as string] ??
    referenceMediaIds,
})

export function VideoSettings(props: {
  request: MediaGenerationRequest
  models: MediaGenerationModel[]
  disabled: boolean
  onChange(fields: Partial<MediaGenerationRequest>): void
}) {
  const { request, models, disabled, onChange } = props
  const model = models.find(({ id }) => id === request.model)
  const isImageToVideo = request.mode === 'image-to-video'
  const shapes = ASPECT_RATIOS.map(value => ({ value, label: SHAPES[value] }))
  return (
    <Section label="Video settings">
      <div className={styles.settings}>
        <SelectField
          label="Model"
          ariaLabel="Video model"
          disabled={disabled}
          value={request.model}
          options={models.map(({ id, label }) => ({ value: id, label }))}
          onChange={id => onChange(withModel(id, request))}
        />
        <SelectField
          label="Mode"
          ariaLabel="Generation mode"
          disabled={disabled}
          value={request.mode}
          options={(model?.modes ?? []).map(mode => ({ value: mode, label: modeLabels[mode] }))}
          onChange={mode => onChange(withMode(mode as GenerationMode, request))}
        />
        <TextField
          label="Duration (seconds)"
          type="number"
          required
          min={SHORTEST_GENERATION_SECONDS}
          max={longestGeneration(model)}
          step={1}
          disabled={disabled}
          value={request.durationSeconds || ''}
          onChange={event => onChange({ durationSeconds: Number(event.target.value) })}
        />
        <SelectField
          label="Resolution"
          ariaLabel="Video resolution"
          disabled={disabled}
          value={request.resolution}
          options={(model?.resolutions ?? []).map(value => ({ value, label: value }))}
          onChange={resolution => onChange({ resolution })}
        />
        <SelectField
          label="Aspect ratio"
          ariaLabel="Video aspect ratio"
          disabled={disabled || isImageToVideo}
          value={isImageToVideo ? 'image' : request.aspectRatio}
          options={isImageToVideo ? FOLLOWS : shapes}
          onChange={value => onChange({ aspectRatio: value as MediaGenerationRequest['aspectRatio'] })}
        />
        <CheckField
          label="Generate audio"
          disabled={disabled}
          checked={request.generateAudio}
          onChange={generateAudio => onChange({ generateAudio })}
        />
      </div>
    </Section>
  )
}
