import type { MissionEvent } from '@quorvane/api-server'
import type { ReactNode } from 'react'
import { Failed } from '../../components/ReadState.tsx'
import { useMissionStep } from '../mission-step.data.ts'

/** The texts of a step that its room knows only as a closed row. */
export function WholeStep({ id, children }: { id: string; children(step: MissionEvent): ReactNode }) {
  const { step, error, retry } = useMissionStep(id)
  if (step) return children(step)
  return error ? <Failed error={error} retry={retry} /> : 'Loading…'
}
