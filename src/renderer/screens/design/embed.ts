// What the setup screens take for their design import and first turn.
export { bridge } from './studio/bridge.ts'
export { useGeneration } from './studio/generation.ts'
export { useSnapshot } from './studio/snapshot.ts'
export { useWorkspaceLive } from './studio/working-tree.ts'
