import type { StudioStreamEvent, WorkspaceStreamEvent } from '@shared/studio/generation.ts'
import type { Medium } from '@shared/studio/media.ts'
import type { CreatorEvent, CreatorInput, CreatorResult } from '../../author/index.ts'
import type { AcceptedDesign } from '../../preview/preview.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { TurnContext } from '../context/turn-context.ts'
import type { PreviewEvidence } from '../leaving/build-handoff.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'
import type { CheckedRequest, TurnRequest } from './turn-request.ts'

export type Tell = (event: StudioStreamEvent) => void

type News<Event> = Event extends unknown ? Omit<Event, 'requestId' | 'projectId'> : never
export type Say = (event: News<WorkspaceStreamEvent>) => void

/** What the author's own renders use and are compared with, and where its reports go. */
export interface AuthorRun {
  medium: Medium
  theme: ThemeRuntime | null
  accepted: AcceptedDesign | undefined
  onEvent(event: CreatorEvent): void
}

export interface TurnDeps {
  workspace: StudioWorkspace
  themeFor(projectId: string): ThemeRuntime | null
  runAuthor(input: CreatorInput, run: AuthorRun): Promise<CreatorResult>
  readProductTheme(projectId: string, tell: Tell): void
  keepEvidence(projectId: string, evidence: PreviewEvidence): void
}

/** One accepted turn. */
export interface Turn {
  request: TurnRequest
  checked: CheckedRequest
  /** The project as it was before the turn. */
  set: WorkspaceSet
  workspaceRoot: string
  context: TurnContext
  history: CreatorInput['history']
  turnSeed: CreatorInput['turnSeed']
  startedAt: number
  signal: AbortSignal
  say: Say
  onEvent(event: CreatorEvent): void
}
