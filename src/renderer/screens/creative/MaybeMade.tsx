import type { ReactNode } from 'react'
import { Unconfirmed } from '../../components/Unconfirmed.tsx'
import { useSettlement } from '../../data/settlement.data.ts'

/** A paid video of which nobody knows whether fal made it. */
export const MaybeMade = ({ executionId, children }: { executionId: string; children: ReactNode }) => (
  <Unconfirmed {...useSettlement(executionId)} words={{ happened: 'fal made it', didNot: 'fal did not' }}>
    {children}
  </Unconfirmed>
)
