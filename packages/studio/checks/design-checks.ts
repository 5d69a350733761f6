import { COLLECT_DESIGN_CHECKS_FUNCTION } from '../built-scripts/page-scripts.ts'

export interface DesignCheckOptions {
  viewportWidth: number
  /** Fingers need larger targets than a pointer. */
  touch: boolean
  darkModeCheck: boolean
  everyFinding?: boolean
}

export type DesignCheckRule =
  'hit-target' | 'text-contrast' | 'clipped-text' | 'horizontal-overflow' | 'overlapping-text' | 'dark-mode'

export interface DesignCheckFinding {
  rule: DesignCheckRule
  severity: 'blocking' | 'advisory'
  /** A short description of the element, such as "button#save.primary". */
  selector: string
  text: string
  detail: string
}

export interface DesignChecks {
  findings: DesignCheckFinding[]
  inventory: {
    fontFamilies: string[]
    fontSizes: number[]
    fontWeights: number[]
    textColors: string[]
    surfaceColors: string[]
  }
  counts: { text: number; interactive: number; blocking: number; advisory: number }
  /** Part of the page was not examined, or a finding was dropped. */
  truncated: boolean
}

/** A script that evaluates to the `DesignChecks` of the page it runs in. */
export const designChecksScript = (options: DesignCheckOptions): string =>
  `(${COLLECT_DESIGN_CHECKS_FUNCTION})(${JSON.stringify(options)})`
