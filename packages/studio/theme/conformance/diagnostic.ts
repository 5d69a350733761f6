/*
 * Describes one conformance finding together with its place in the sources.
 */
import type { ConformanceRule } from './appearance.ts'

export interface TokenConformanceDiagnostic {
  file: string
  /** 1-based, like the column. */
  line: number
  column: number
  /**
   * The trimmed source line, or the path for a refused input.
   */
  snippet: string
  rule: ConformanceRule
  message: string
}
