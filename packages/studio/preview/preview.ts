// What a preview takes and yields, and the surface that a host gives it to render on.
import type { CanvasMode } from '@shared/studio/canvas.ts'
import type { DevicePresentation } from '@shared/studio/device-presentation.ts'
import type { DesignCheckFinding, DesignChecks } from '../checks/design-checks.ts'
import type { CodebaseStore } from '../codebases/codebase-store.ts'
import type { TokenConformanceDiagnostic } from '../theme/conformance/diagnostic.ts'
import type { EarlierSources } from '../theme/conformance/earlier-sources.ts'
import type { ThemeRuntime } from '../theme/runtime.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import type { PreviewAction } from './action.ts'

export interface PreviewViewport {
  width: number
  height: number
  /** Picture pixels for each pixel of the page; when absent 2, and 1 for a very long page. */
  scale?: number
}

/** A picture is as high as the page's content, within these bounds. */
export interface PictureHeights {
  least: number
  most: number
}

interface PreviewWishes {
  viewport: PreviewViewport
  /** Pictures the page beyond its window too; when absent, the window alone. */
  whole?: PictureHeights
  /** Whether pictures are taken. */
  vision: boolean
  /** Lets the page run so long, and then come to rest as for a picture, before it is checked. */
  watchMs?: number
  /** Light when absent. */
  colorMode?: 'light' | 'dark'
  actions?: PreviewAction[]
  /** On unless turned off. */
  darkModeCheck?: boolean
  /** Also design faults that are too many to read, for a comparison. */
  everyFinding?: boolean
  /** A page expression whose value comes back as `probeResult`. */
  probe?: string
  /** Ends the render at once. */
  signal?: AbortSignal
}

export interface WorkspacePreviewInput extends PreviewWishes {
  workspaceRoot: string
  sourcePath: string
  canvasMode?: CanvasMode
  /** Without one there is no token check. */
  theme?: ThemeRuntime
  device?: DevicePresentation
  /** Faults that it has already are set apart from those of the change. */
  accepted?: AcceptedDesign
}

/** A project as the founder last had it. */
export interface AcceptedDesign extends EarlierSources {
  /** Whether a file of the working tree is still as it was, also one that neither has. */
  holds(file: string): boolean
  /** The files that a screen of it shows or runs, as far as their names are written down. */
  partsOf(sourcePath: string): string[]
  /** The screen that a source is of, or that a new one was copied from. */
  screenBehind(sourcePath: string): string | undefined
  /** A copy of its files. */
  folder(): Promise<string>
}

/** A project whose accepted files a document may read. */
export interface CommittedProject {
  id: string
  store: WorkspaceStore
}

export interface PreviewDocumentInput extends PreviewWishes {
  document: string
  /** Shown back in the result. */
  sourcePath: string
  /** The files that the document may read; null for none. */
  workspaceRoot: string | null
  committedProject?: CommittedProject
}

export interface PreviewConsoleEntry {
  level: 'error' | 'warn' | 'info' | 'log'
  message: string
}

export interface PreviewAssetError {
  url: string
  /** Always 0: the request never left. */
  status: 0
  type?: string
}

export interface PreviewFaults {
  consoleErrors: PreviewConsoleEntry[]
  assetErrors: PreviewAssetError[]
  findings: DesignCheckFinding[]
}

export interface PreviewResult {
  ok: boolean
  sourcePath: string
  /** Exactly what was rendered. */
  document: string
  tokenErrors: TokenConformanceDiagnostic[]
  /** PNG data addresses: at the page's own size, and at its size times the scale when that is not 1. */
  screenshot?: string
  screenshotHiDpi?: string
  probeResult?: unknown
  checks?: DesignChecks
  domOutline: string
  consoleErrors: PreviewConsoleEntry[]
  assetErrors: PreviewAssetError[]
  metrics: { nodes: number; width: number; height: number; loadMs: number }
  reason?: string
  /** What the accepted design has as well, and nobody asked to mend; all else here is without it. */
  earlierFaults?: PreviewFaults
  /** The files that the page loaded from the working tree. */
  loadedFiles?: string[]
}

export type ExecutePreview = (input: PreviewDocumentInput) => Promise<PreviewResult>

export interface PreviewSurfaceOptions {
  document: string
  viewport: { width: number; height: number }
  scale: number
  /** What the page's media queries are told; light when absent. */
  colorMode?: 'light' | 'dark'
  workspaceRoot: string | null
  committedProject?: CommittedProject
  signal?: AbortSignal
  onConsole(entry: PreviewConsoleEntry): void
  onBlockedRequest(request: { url: string; type?: string }): void
}

/** One page for one render. */
export interface PreviewSurface {
  readonly documentUrl: string
  load(): Promise<void>
  evaluate<T>(script: string): Promise<T>
  /** PNG bytes of the page as it is now; may be empty. Of its window, or from its top down to a height and at a scale. */
  capture(whole?: { height: number; scale: number }): Promise<Uint8Array>
  /** The working tree's files that the page has loaded so far. */
  loadedFiles?(): string[]
  /** Also ends a page whose script never does. */
  close(): Promise<void>
}

export interface PreviewSurfaces {
  open(options: PreviewSurfaceOptions): Promise<PreviewSurface>
}

/** What the studio engine asks of the program that it runs in. */
export interface StudioHost {
  execute: ExecutePreview
  resources: {
    canvasHarnessPath: string
    /** The folder that design authors may read for starting points. */
    designTemplatesPath: string
  }
  /** The codebases that the founder registered for a workspace. */
  codebases(workspaceSlug: string): CodebaseStore
  /** Absent where no one is there to answer. */
  dialogs?: {
    savePath(defaultName: string): Promise<string | null>
    importDirectory(): Promise<string | null>
  }
}
