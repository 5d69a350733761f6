import { sharedState } from './shared-state.ts'

// In memory alone: a restart always shows the rail.
const zen = sharedState(false)

export const setZen = zen.set

/** Whether the rail is hidden to leave a canvas the whole width. */
export const useZen = zen.useValue
