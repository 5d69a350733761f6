export interface CxNotesDocument {
  /** Opens the text's history; empty until something was written. */
  id: string
  content: string
  /** Sent back with the next save. */
  revision: string
  /** The most characters that the notes may hold. */
  limit: number
}
