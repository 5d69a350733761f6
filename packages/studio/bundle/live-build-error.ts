import { type BundleDiagnostic, WorkspaceBundleError } from './bundle-error.ts'

/** What the working tree holds but can't build, told the way an editor shows a place. */
export class LiveBuildError extends Error {
  override name = 'LiveBuildError'

  constructor(
    readonly file: string,
    readonly line: number | undefined,
    detail: string,
  ) {
    super(`${file}${line ? `:${line}` : ''} ${detail}`)
  }
}

/** A label such as "<workspace-entry>" is no file that the founder could open. */
const namesFile = ({ file }: BundleDiagnostic) => file !== '' && !file.startsWith('<')

export function asLiveError(error: unknown, fallbackFile: string): Error {
  if (!(error instanceof WorkspaceBundleError))
    return error instanceof Error ? error : new Error(String(error))
  const finding = error.diagnostics.find(namesFile) ?? error.diagnostics[0]
  return finding?.file
    ? new LiveBuildError(finding.file, finding.line > 0 ? finding.line : undefined, finding.message)
    : new LiveBuildError(fallbackFile, undefined, error.message)
}
