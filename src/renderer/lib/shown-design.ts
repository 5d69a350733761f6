import { sharedState } from './shared-state.ts'

/** The design project that is in sight, which the address need not name. */
export const shownDesign = sharedState<string | null>(null)
