// What lies over the room. One thing at a time: each opening closes what was open before.
import { useMemo, useState } from 'react'

/** A draft or document read live by its id, or one of the texts that wait for approval, as it was opened. */
export type PlanReading = { artifactId: string; label?: string } | ProposedReading

export interface ProposedReading {
  actionId: string
  planId: string
  label: string
  title: string
  text: string
  link: { to: string; label: string }
}

export type Overlay<Panel extends string = string> =
  | { kind: 'panel'; panel: Panel }
  | { kind: 'build'; buildId: string }
  | { kind: 'plan'; reading: PlanReading }
  /** `focus` is the screen to look at first. */
  | { kind: 'design'; jobId: string; focus: string | null }

/** How cards anywhere in the room open what lies over it. */
export interface Openers {
  openBuild(buildId: string): void
  readPlan(reading: PlanReading): void
  viewDesign(jobId: string, focus: string | null): void
}

export function useOverlay<Panel extends string>() {
  const [overlay, setOverlay] = useState<Overlay<Panel> | null>(null)
  const openers = useMemo<Openers>(
    () => ({
      openBuild: buildId => setOverlay({ kind: 'build', buildId }),
      readPlan: reading => setOverlay({ kind: 'plan', reading }),
      viewDesign: (jobId, focus) => setOverlay({ kind: 'design', jobId, focus }),
    }),
    [],
  )
  return { overlay, setOverlay, openers }
}
