// What the studio shows of builds and renders is full of the founder's own paths and of whole images inside data
// addresses. Every such text passes through here before it leaves the main process.
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { plainSystemFailure } from '@shared/studio/system-failure.ts'
import { isWithin } from '../workspace/files/confinement.ts'

export interface RedactionOptions {
  workspaceRoot?: string | null
  previewDocumentUrl?: string
}

const LONGEST_ADDRESS = 512
const MEDIA_TYPE = String.raw`[a-z0-9.+-]+\/[a-z0-9.+-]+`
const RUN = String.raw`[^\s)'";,]`
const DRIVE = String.raw`(?<![\p{L}\p{N}])[A-Za-z]:[\\/]`

// Data addresses are emptied and web addresses stay whole; only the text between them is searched for paths.
const ADDRESSES = new RegExp(
  String.raw`data:(${MEDIA_TYPE})(?:(?:;[^,\s]*)?(,)[^\s)'";]*|;[^,\s]*)|(?<![a-z0-9])https?:\/\/[^\s)'";]+`,
  'gi',
)
const FILE_ADDRESS = /file:\/\/[^\s)'";]*/gi
// A folder of a relative path ("screens/home/Card.tsx") is nobody's home.
const HOST_FOLDER = new RegExp(
  String.raw`(?:${DRIVE}|(?<!<workspace>|[\p{L}\p{N}_.-])\/(?:Users|home|private|tmp|var|Volumes|opt)\/)${RUN}*`,
  'gu',
)
const NETWORK_SHARE = new RegExp(String.raw`\\\\[^\\/\s]+[\\/]${RUN}*`, 'g')
// The first character keeps a lone "/" and markup such as "/>" out.
const OTHER_ABSOLUTE = new RegExp(
  String.raw`(^|[\s("'${'`'}=:[])(?:[A-Za-z]:[\\/]|\/(?=[\p{L}\p{N}_.~@%+-]))${RUN}*`,
  'gmu',
)

/** The path of `file` below `root` with "/" separators ('' for the root itself), or null when it lies outside. */
export function pathInside(root: string, file: string): string | null {
  const target = path.resolve(root, file)
  return isWithin(root, target) ? path.relative(root, target).split(path.sep).join('/') : null
}

export function workspaceDiagnosticPath(file: string | null | undefined, workspaceRoot: string): string {
  if (!file) return '<workspace-entry>'
  const inside = pathInside(workspaceRoot, file)
  return inside === null ? '<external-module>' : inside || '<workspace-entry>'
}

function fileLabel(url: URL, root: string | null | undefined): string {
  if (!root) return '<blocked-file>'
  try {
    const inside = pathInside(root, fileURLToPath(url))
    return inside === null ? '<blocked-file>' : inside || '<workspace-root>'
  } catch {
    return '<blocked-file>'
  }
}

function dataLabel(mediaType: string): string {
  const type = mediaType.toLowerCase()
  return new RegExp(`^${MEDIA_TYPE}$`).test(type) ? `<data:${type}>` : '<data>'
}

export function previewRequestLabel(
  requestUrl: string,
  workspaceRoot: string | null | undefined,
  previewDocumentUrl?: string,
): string {
  if (previewDocumentUrl && requestUrl === previewDocumentUrl) return '<preview-document>'
  if (!URL.canParse(requestUrl)) return '<blocked-request>'
  const url = new URL(requestUrl)
  switch (url.protocol) {
    case 'data:':
      return dataLabel(/^data:([^;,]*)/i.exec(requestUrl.trim())?.[1] ?? '')
    case 'file:':
      return fileLabel(url, workspaceRoot)
    case 'http:':
    case 'https:': {
      const address = url.origin + url.pathname
      return address.length <= LONGEST_ADDRESS ? address : `${url.origin}/<bounded-path>`
    }
    default:
      return `<blocked-${url.protocol.slice(0, -1) || 'request'}>`
  }
}

function redactPaths(text: string, options: RedactionOptions): string {
  const root = options.workspaceRoot
  let result = text.replace(FILE_ADDRESS, url => previewRequestLabel(url, root, options.previewDocumentUrl))
  if (root) result = result.replaceAll(path.resolve(root), '<workspace>')
  return result
    .replace(HOST_FOLDER, '<host-path>')
    .replace(NETWORK_SHARE, '<host-path>')
    .replace(OTHER_ABSOLUTE, '$1<host-path>')
}

export function redactDiagnosticText(text: string, options: RedactionOptions = {}): string {
  const { previewDocumentUrl } = options
  const named = previewDocumentUrl ? text.replaceAll(previewDocumentUrl, '<preview-document>') : text
  let result = ''
  let end = 0
  for (const address of named.matchAll(ADDRESSES)) {
    // Without a comma it only looked like a data address.
    if (address[1] && !address[2]) continue
    result += redactPaths(named.slice(end, address.index), options)
    result += address[1] ? dataLabel(address[1]) : address[0]
    end = address.index + address[0].length
  }
  return result + redactPaths(named.slice(end), options)
}

/** The text of anything thrown, safe to show. */
export function redactedFailure(failure: unknown, options: RedactionOptions = {}): string {
  const text = failure instanceof Error ? failure.message : String(failure)
  return plainSystemFailure(redactDiagnosticText(text, options))
}
