import type { StudioBoard } from './board.ts'
import type { PageFrameSettings } from './device-presentation.ts'

/** One named page of a working tree's `pages.json`; members it does not know survive a save. */
export interface WorkspacePage extends PageFrameSettings {
  id: string
  name: string
  /** Source paths in flow order; none for a blank page. */
  screens: string[]
  /** Its screen references are source paths of this page. */
  board?: StudioBoard
}
