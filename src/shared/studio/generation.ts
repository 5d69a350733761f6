// What a generation turn is asked, what it answers, and what the studio tells the window meanwhile.
import type { MediumId } from './media.ts'
import type { ProjectSummary, ReviewStatus, WorkspacePageEntry } from './project.ts'
import type { StudioSelection } from './selection.ts'
import type { ThemeSnapshot } from './theme.ts'

export interface StudioAttachment {
  name: string
  mediaType: string
  /** The content as a base64 data address. */
  dataUrl: string
}

export interface CompanyDesignContext {
  workspaceSlug: string
  markdown: string
  documentId: string
  revision: string
}

export interface CompanyContext {
  workspaceSlug: string
  markdown: string
}

/** A founder's turn; design jobs add what only the main process may give. */
export interface GenerationRequest {
  requestId: string
  projectId: string
  instruction: string
  /** The selected page entry: a screen's id, or that of an empty named page. */
  pageId?: string
  /** The screen that the founder works in on the canvas, which shows it framed. */
  activeScreenId?: string
  model?: string
  reasoningEffort?: string
  attachments?: StudioAttachment[]
  selections?: StudioSelection[]
  /** The founder's message that is tried again: what was sent with it counts once more. */
  again?: string
  /** Said while the founder's last turn was under way, which ended for it. */
  steers?: boolean
  mode?: 'code-import'
  companyDesignContext?: CompanyDesignContext
  companyContext?: CompanyContext
}

const DESIGN_REQUEST = 'initiative-design-'

/** The request id of the turn that designs for an initiative. */
export const designRequestId = (jobId: string): string => DESIGN_REQUEST + jobId
export const isDesignRequest = (requestId: string): boolean => requestId.startsWith(DESIGN_REQUEST)

/** Why a turn was cancelled that nobody stopped. */
export const CUT_OFF =
  'Quorvane was closed or this device went to sleep during this design. Ask for it again.'

export type GenerationResult =
  { ok: true; pageId?: string; questions?: true } | { ok: false; error: string; message?: string }

export type WorkspacePhase =
  'planning' | 'editing' | 'previewing' | 'repairing' | 'reviewing' | 'checkpointing'

export type WorkspaceStreamEvent = { requestId: string; projectId: string } & (
  | { type: 'workspace-accepted' }
  | { type: 'workspace-status'; phase: WorkspacePhase; note: string }
  | { type: 'workspace-questions' }
  | { type: 'workspace-error'; stage: string; message: string }
  | { type: 'workspace-done'; reviewStatus: ReviewStatus }
)

/** A background theme read of the workspace has ended. */
export interface ThemeRunEvent {
  type: 'theme-run'
  workspaceSlug: string
}

/** Files of the watched project's working tree changed. */
export interface WorkspaceLiveEvent {
  type: 'workspace-live'
  projectId: string
  paths: string[]
}

export type StudioStreamEvent = WorkspaceStreamEvent | ThemeRunEvent | WorkspaceLiveEvent

export interface StudioModel {
  /** Provider, ":" and model. */
  id: string
  provider: 'claude-code' | 'codex' | 'deepseek'
  /** Tokens that its context holds. */
  cap: number
  vision: boolean
  note: string
}

export interface StudioSettings {
  model?: string
  effort?: string
  medium?: string
  activeProject?: string
  /** Project id to the page entry that is open in it. */
  activePages?: Record<string, string>
  /** Project id to the theme for which its older screens were last spoken of. */
  keptLooks?: Record<string, string>
}

export interface StudioSnapshot {
  projects: ProjectSummary[]
  /** Of the projects that were asked for: the Design screen reads those of the open one alone. */
  pages: Record<string, WorkspacePageEntry[]>
  model: string
  settings: StudioSettings
  models: StudioModel[]
  media: { id: MediumId; label: string; width: number }[]
  theme: ThemeSnapshot
  /** Whether the studio offers at least one model. */
  ready: boolean
}

export type Refused = { ok: false; error: string }
export type Done = { ok: true } | Refused

export type ImportResult =
  | { ok: false; cancelled: true }
  | Refused
  | {
      ok: true
      projectId: string
      name: string
      pages: number
      warnings: string[]
      theme: 'reading' | 'none'
      /** The export's own design rules, when it holds any. */
      designRulesMarkdown?: string
    }

export interface DecomposeResult {
  ok: boolean
  canvases: number
  warnings: string[]
  error?: string
}
