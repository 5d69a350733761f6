import path from 'node:path'
import type { Message } from 'esbuild'
import { redactDiagnosticText, workspaceDiagnosticPath } from '../redaction/redact.ts'

/** One finding of a build, safe to show: no path of the founder's machine is left in it. */
export interface BundleDiagnostic {
  /** Relative to the working tree, or "<workspace-entry>", or "<external-module>". */
  file: string
  /** 1-based; 0 when unknown. */
  line: number
  column: number
  message: string
}

export class WorkspaceBundleError extends Error {
  override name = 'WorkspaceBundleError'
  readonly diagnostics: BundleDiagnostic[]

  constructor(message: string, diagnostics: BundleDiagnostic[] = []) {
    super(message)
    this.diagnostics = diagnostics
  }
}

/** Among many files the author must know which one doesn't build. */
export const placesOf = (error: unknown): string[] =>
  error instanceof WorkspaceBundleError
    ? error.diagnostics
        .filter(({ file }) => !file.startsWith('<'))
        .map(({ file, line, column, message }) => `${file}:${line}:${column} ${message}`)
    : []

export const VIRTUAL_ENTRY = 'quorvane:workspace-entry'

/** The bundler names files relative to this folder. */
export const BUNDLER_FOLDER = process.cwd()

function diagnosticFile(file: string | undefined, workspaceRoot: string): string {
  if (!file || file.includes(VIRTUAL_ENTRY)) return '<workspace-entry>'
  const label = workspaceDiagnosticPath(path.resolve(BUNDLER_FOLDER, file), workspaceRoot)
  return label.startsWith('<') ? workspaceDiagnosticPath(file, workspaceRoot) : label
}

export function bundleDiagnostics(messages: readonly Message[], workspaceRoot: string): BundleDiagnostic[] {
  // Some findings name a file the way the bundler sees it.
  const fromBundler = path.relative(BUNDLER_FOLDER, workspaceRoot) + path.sep
  const redacted = (text: string) =>
    redactDiagnosticText(text.replaceAll(`"${fromBundler}`, `"${workspaceRoot}${path.sep}`), {
      workspaceRoot,
    })
  return messages
    .map(({ text, location }) => ({
      file: diagnosticFile(location?.file, workspaceRoot),
      line: location?.line ?? 0,
      column: location ? location.column + 1 : 0,
      message: redacted(text),
    }))
    .sort(
      (a, b) =>
        a.file.localeCompare(b.file) ||
        a.line - b.line ||
        a.column - b.column ||
        a.message.localeCompare(b.message),
    )
}
