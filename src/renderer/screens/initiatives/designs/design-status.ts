import type { DesignStatus, InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import type { Tone } from '../../../lib/tone.ts'

const STATUS: Record<DesignStatus, { label: string; tone: Tone }> = {
  queued: { label: 'Queued', tone: 'dim' },
  running: { label: 'Designing', tone: 'mut' },
  review: { label: 'Awaiting your review', tone: 'amb' },
  approved: { label: 'Approved', tone: 'ok' },
  failed: { label: 'Failed', tone: 'crit' },
}

/** A newer job of the same project makes an earlier one superseded, whatever became of it. */
export const designStatus = (
  { status }: Pick<InitiativeDesignJob, 'status'>,
  superseded: boolean,
): { label: string; tone: Tone } => (superseded ? { label: 'Superseded', tone: 'dim' } : STATUS[status])
