import type { CreativeRun } from '@quorvane/api-server'
import type { ReactNode } from 'react'
import { Toned } from '../../../components/Toned.tsx'

/** What is said of a run, marked where it can't go on without the founder. */
export const RunWords = ({ state, children }: { state: CreativeRun['state']; children: ReactNode }) =>
  state === 'needs_attention' || state === 'awaiting_approval' ? (
    <Toned tone="amb">{children}</Toned>
  ) : (
    children
  )
