import { validateSetId } from '../workspace/store/identifiers.ts'
import { projectOrigin } from './studio-address.ts'

/** What generated code may reach: its own inline scripts and its own project's files, nothing else. */
export function workspaceDocumentCsp(setId: string | null): string {
  if (setId !== null) validateSetId(setId)
  const own = setId === null ? '' : ` ${projectOrigin(setId)}`
  return [
    "default-src 'none'",
    `script-src 'unsafe-inline' 'unsafe-eval'${own}`,
    `style-src 'unsafe-inline'${own}`,
    `img-src data: blob:${own}`,
    `font-src data:${own}`,
    `media-src data: blob:${own}`,
    `connect-src${own || " 'none'"}`,
    `frame-src${own || " 'none'"}`,
    "worker-src 'none'",
    "object-src 'none'",
    `base-uri${own || " 'none'"}`,
    "form-action 'none'",
  ].join('; ')
}
