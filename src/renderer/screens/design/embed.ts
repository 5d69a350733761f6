// What other screens take of the studio: setup its import and first turn, initiatives their design results.
export { bridge } from './studio/bridge.ts'
export { useChangedSinceHandOff, useOpenDesignHandoff } from './studio/designs.data.ts'
export { useGeneration } from './studio/generation.ts'
export { useSnapshot } from './studio/snapshot.ts'
export { useWorkspaceLive } from './studio/working-tree.ts'
