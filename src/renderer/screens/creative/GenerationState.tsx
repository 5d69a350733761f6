import { Chip } from '../../components/Chip.tsx'
import { generationLabel, generationTone } from '../../data/creative.model.ts'

export const GenerationState = ({ state }: { state: string }) => (
  <span role="status">
    <Chip tone={generationTone(state)}>{generationLabel(state)}</Chip>
  </span>
)
