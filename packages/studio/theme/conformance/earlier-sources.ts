/** A theme may come to a project long after its screens. What the accepted design says already is no fault of a change. */
export interface EarlierSources {
  /** Of the design that they belong to. */
  id: string
  /** Nothing for a file that wasn't there. */
  textOf(file: string): string | undefined
}
