// The models that a founder can pay for, with their prices as fal published them on a day. Estimates must be there
// without a key, so they come from this table.
import { GENERATION_MODES, type MediaGenerationModel } from '@quorvane/operating-contracts'

export const PRICED_AT = '2026-12-01'

interface PricedModel extends MediaGenerationModel {
  /** How fal's addresses begin; the mode follows. */
  prefix: string
  dollarsPerThousandTokens: number
  /** What reference videos make of that price. */
  withVideos: number
  /** Of reference videos, in seconds. */
  clips: { shortest: number; longest: number; together: number }
}

export const TOKENS_PER_SECOND: Record<string, number> = { '480p': 10_300, '720p': 21_600 }
const resolutions = Object.keys(TOKENS_PER_SECOND).reverse()
const modes = [...GENERATION_MODES]

const PRICED: PricedModel[] = [
  {
    id: 'seedance-2.5',
    label: 'Seedance 2.5',
    modes,
    maxDurationSeconds: 30,
    resolutions,
    prefix: 'bytedance/seedance-2.5',
    dollarsPerThousandTokens: 0.0214,
    withVideos: 1,
    clips: { shortest: 1.8, longest: 30.2, together: 30.2 },
  },
  {
    id: 'seedance-2.0-fast',
    label: 'Seedance 2.0 Fast',
    modes,
    maxDurationSeconds: 15,
    resolutions,
    prefix: 'bytedance/seedance-2.0/fast',
    dollarsPerThousandTokens: 0.0112,
    withVideos: 0.6,
    clips: { shortest: 0, longest: 15, together: 15 },
  },
]

export const pricedModel = (id: string) => PRICED.find(model => model.id === id)

export const MODELS: MediaGenerationModel[] = PRICED.map(
  ({ id, label, modes, maxDurationSeconds, resolutions }) => ({
    id,
    label,
    modes,
    maxDurationSeconds,
    resolutions,
  }),
)
