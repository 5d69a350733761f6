// Built documents hold author-controlled text, so their one marked base is found by reading the markup, never by
// search and replace: look-alikes in scripts, comments and attribute values stay as they are.
import { projectOrigin } from '../../canvas-documents/studio-address.ts'
import { type HtmlTag, scanTags } from '../../html/tags.ts'
import { writtenAttributes } from '../../redaction/attribute.ts'
import { isPlainPath } from '../store/contained-path.ts'
import { validateSetId } from '../store/identifiers.ts'

const MARKER = 'data-quorvane-workspace-base'
const ONE_BASE = 'Projection document must contain exactly one marked workspace base'

/** Where the `href` values of the marked base elements stand, in document order; ends are exclusive. */
export const markedBaseLocations = (document: string): { hrefStart: number; hrefEnd: number }[] =>
  [...scanTags(document)]
    .filter(tag => tag.kind === 'start' && tag.name === 'base' && tag.attribute(MARKER) !== null)
    .map(hrefOf)

function hrefOf({ attributes, end }: HtmlTag) {
  const [href, ...others] = [...writtenAttributes(attributes)].filter(({ name }) => name === 'href')
  if (href?.value === undefined || others.length) throw new Error(ONE_BASE)
  const hrefStart = end - 1 - attributes.length + href.start
  return { hrefStart, hrefEnd: hrefStart + href.value.length }
}

export function validateProjectionSource(sourcePath: string): string {
  if (!isPlainPath(sourcePath)) throw new Error('Invalid workspace projection source')
  return sourcePath
}

/** The studio address of a source's folder, through which its relative assets resolve. */
export function protocolDirectory(setId: string, sourcePath: string): string {
  validateSetId(setId)
  const folders = validateProjectionSource(sourcePath).split('/').slice(0, -1)
  return `${projectOrigin(setId)}/${folders.map(folder => `${encodeURIComponent(folder)}/`).join('')}`
}

export function projectionDocumentForCanvas(document: string, setId: string, sourcePath: string): string {
  const [base, ...others] = markedBaseLocations(document)
  if (!base || others.length) throw new Error(ONE_BASE)
  const address = protocolDirectory(setId, sourcePath)
  return document.slice(0, base.hrefStart) + address + document.slice(base.hrefEnd)
}
