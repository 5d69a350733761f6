import type { ObservationConfig } from '@quorvane/api-server'
import { changedFields, joinLists } from '../../../data/drafts/join-lists.ts'

/** An observation as it is edited: its revision stands outside what the founder changes. */
export type ObservationDocument = ObservationConfig & { revision: number }

export const documentOf = (config: ObservationConfig): ObservationDocument => ({
  ...config,
  revision: config.observation.revision,
  observation: { ...config.observation, revision: 0 },
})

export const configOf = ({ revision, ...config }: ObservationDocument): ObservationConfig => ({
  ...config,
  observation: { ...config.observation, revision },
})

/** Settings that only the newer version changed stay as they are there. */
export function joined(
  edits: Partial<ObservationDocument>,
  from: ObservationDocument,
  newer: ObservationDocument,
): Partial<ObservationDocument> {
  const mine = edits.observation
  if (!mine) return edits
  const before = from.observation
  const measures = joinLists(mine.measures, before.measures, newer.observation.measures)
  return {
    ...edits,
    observation: { ...newer.observation, ...changedFields(mine, before), measures } as typeof mine,
  }
}
