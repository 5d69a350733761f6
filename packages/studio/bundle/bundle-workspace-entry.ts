import type { CanvasMode } from '@shared/studio/canvas.ts'
import { injectCanvasMode } from '../workspace/canvases/canvas-mode.ts'
import { derived } from '../workspace/files/derived.ts'
import { buildJavascript, type JavascriptBuild } from './build-javascript.ts'
import { type BundleDiagnostic, WorkspaceBundleError } from './bundle-error.ts'
import { normalizeHtmlDocument, refuseInPageCompiler, withHtmlScreenSupport } from './html-screen.ts'
import { guardPageLoops } from './loop-guard.ts'
import { isHtmlEntry, isScriptEntry } from './module-kinds.ts'
import { baseHrefOf, makeModulePolicy } from './module-policy.ts'
import { bundledDocument } from './preview-head.ts'

export interface BundleInput {
  workspaceRoot: string
  sourcePath: string
  /** Marks every drawn element with its file and line; for live canvas documents only. */
  stampSource?: boolean
  /** What the harness of an imported canvas page shows; component modules ignore it. */
  canvasMode?: CanvasMode
}

export interface WorkspaceBundle {
  sourcePath: string
  /** A whole HTML document that needs nothing but the project's own files. */
  document: string
  inputPaths: string[]
  warnings: BundleDiagnostic[]
}

const bundleOf = derived<JavascriptBuild, WorkspaceBundle>()

/** An unchanged component screen gives the very same bundle again. */
export async function bundleWorkspaceEntry(input: BundleInput): Promise<WorkspaceBundle> {
  const { workspaceRoot, sourcePath } = input
  const isHtml = isHtmlEntry(sourcePath)
  if (!isHtml && !isScriptEntry(sourcePath))
    throw new WorkspaceBundleError(`Unsupported preview file type: ${sourcePath}`)
  const policy = makeModulePolicy(workspaceRoot, sourcePath, input.stampSource === true)
  const baseHref = baseHrefOf(policy)
  if (isHtml) {
    const html = guardPageLoops(policy.entrySource)
    refuseInPageCompiler(sourcePath, html)
    const canvas = input.canvasMode ? injectCanvasMode(html, input.canvasMode) : html
    const document = withHtmlScreenSupport(normalizeHtmlDocument(canvas, baseHref), sourcePath)
    return { sourcePath, document, inputPaths: [sourcePath], warnings: [] }
  }
  const built = await buildJavascript(policy)
  return bundleOf(built, sourcePath, () => {
    const { javascript, css, inputPaths, warnings } = built
    return { sourcePath, document: bundledDocument(javascript, css, baseHref), inputPaths, warnings }
  })
}
