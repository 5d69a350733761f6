// Studio documents run generated code. Whatever authority a document brings is taken out and ours is put in before
// it is shown or captured.

import { PAGE_BRIDGE_SCRIPT } from '../built-scripts/page-scripts.ts'
import { type HtmlTag, insertFirstInHead, replaceTags, scanTags } from '../html/tags.ts'
import { injectWorkspaceTheme, type ThemeRuntime } from '../theme/runtime.ts'
import { validateSetId } from '../workspace/store/identifiers.ts'
import { workspaceDocumentCsp } from './document-policy.ts'
import { workspaceSetIdFromUrl } from './studio-address.ts'

/** The project of a marked base element; undefined for any other element. */
function baseProject(tag: HtmlTag): string | null | undefined {
  if (tag.attribute('data-quorvane-workspace-base') === null) return undefined
  return workspaceSetIdFromUrl(tag.attribute('href') ?? '')
}

/** The one project that a document's marked bases name; null when they disagree. */
export function markedWorkspaceSetId(document: string): string | null {
  const projects = [...scanTags(document)]
    .filter(tag => tag.kind === 'start' && tag.name === 'base')
    .map(baseProject)
    .filter(project => project !== undefined)
  const [first = null] = projects
  return projects.every(project => project === first) ? first : null
}

export function stripWorkspaceAuthority(document: string, allowedSetId: string | null): string {
  return replaceTags(document, tag => {
    const { kind, name } = tag
    if (kind === 'end') return undefined
    if (name === 'script' && tag.attribute('data-quorvane-page-bridge') !== null)
      return `<script data-quorvane-page-bridge>${PAGE_BRIDGE_SCRIPT}</script>`
    if (name === 'meta')
      return tag.attribute('http-equiv')?.toLowerCase() === 'content-security-policy' ? '' : undefined
    if (name === 'base') return allowedSetId !== null && baseProject(tag) === allowedSetId ? undefined : ''
    return undefined
  })
}

export function buildWorkspaceCanvasDocument(
  document: string,
  theme?: Pick<ThemeRuntime, 'revision' | 'css'> | null,
  setId?: string | null,
): string {
  if (setId != null) validateSetId(setId)
  const themed = theme ? injectWorkspaceTheme(document, theme) : document
  const project = setId ?? markedWorkspaceSetId(themed)
  const policy = `<meta http-equiv="Content-Security-Policy" content="${workspaceDocumentCsp(project)}">`
  return insertFirstInHead(stripWorkspaceAuthority(themed, project), policy)
}
