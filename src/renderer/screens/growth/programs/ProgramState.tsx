import type { ContentProgramState } from '@quorvane/operating-contracts'
import { Chip } from '../../../components/Chip.tsx'

const WORDS = {
  draft: { label: 'Draft', tone: 'mut' },
  active: { label: 'Active', tone: 'ok' },
  paused: { label: 'Paused', tone: 'amb' },
  ended: { label: 'Ended', tone: 'mut' },
} as const

export const ProgramState = ({ state }: { state: ContentProgramState }) => (
  <Chip tone={WORDS[state].tone}>{WORDS[state].label}</Chip>
)
