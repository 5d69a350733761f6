/** Saved measurements of a period; they never change. What further fields a source gave is kept. */
export interface InsightSnapshot {
  id: string
  definitions: { id: string; label: string }[]
  source: { label: string }
  /** The end is exclusive. */
  query: { period: { start: string; end: string; timezone: string } }
}
