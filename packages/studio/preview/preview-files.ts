// A rendered document has an address of its own, under which it finds the working tree and nothing else: no file of
// the machine has an address that the page could name.
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { PREVIEW_DOCUMENT_SCRIPT } from '../built-scripts/page-scripts.ts'
import { MIME_TYPES, responseForCommittedAsset } from '../canvas-documents/answers.ts'
import { buildWorkspaceCanvasDocument } from '../canvas-documents/secure-document.ts'
import { projectOrigin, withoutQuery } from '../canvas-documents/studio-address.ts'
import { insertFirstInHead } from '../html/tags.ts'
import { safeFilesystem } from '../workspace/files/safe-filesystem.ts'
import type { CommittedProject } from './preview.ts'

/** Longer than on the canvas: many previews share the machine, and a slow screen isn't an endless one. */
const OWN_SCRIPT = `<script data-longest-loop="2000">${PREVIEW_DOCUMENT_SCRIPT}</script>`

/** On the canvas component screens share a document, and none has the margin that a browser gives to a body. */
const COMPONENT = '<script data-quorvane-bundle>'
const NO_MARGIN = '<style>:where(body){margin:0}</style>'

/** The browser quotes the whole policy, with addresses that are others in each render. */
const POLICY =
  /(?:\. Refused to [\w ]+ because it)? violates the (?:following|document's) Content Security Policy.*$/s
const OWN_FILES_ALONE = ': a design works from its own files alone.'

interface PreviewFiles {
  /** Where the document is loaded. */
  documentUrl: string
  /** The document as it is loaded: its files at their preview address, under the policy that it has on the canvas. */
  document: string
  /** A text from the page, with the working tree as file addresses again. */
  fromPage(text: string): string
  answer(url: string): Response | 'block'
  /** The working tree's files that were asked for. */
  loaded(): string[]
}

export function previewFiles(input: {
  document: string
  workspaceRoot: string | null
  committedProject?: CommittedProject
}): PreviewFiles {
  const { workspaceRoot: root, committedProject: project } = input
  // A document reads some of its files, such as symbols, only where it comes from the same place.
  const setId = project?.id ?? `set-preview-${randomUUID()}`
  const own = `${projectOrigin(setId)}/`
  const files = root ? `${pathToFileURL(path.resolve(root)).href}/` : null
  const document = files
    ? input.document.replaceAll(files, own).replaceAll(files.replaceAll('&', '&amp;'), own)
    : input.document
  const first = document.includes(COMPONENT) ? OWN_SCRIPT + NO_MARGIN : OWN_SCRIPT
  const loaded = new Set<string>()
  return {
    loaded: () => [...loaded],
    documentUrl: `${own}.quorvane/preview.html`,
    document: insertFirstInHead(buildWorkspaceCanvasDocument(document, null, setId), first),
    fromPage: text => (files ? text.replaceAll(own, files) : text).replace(POLICY, OWN_FILES_ALONE),
    answer(url) {
      if (!url.startsWith(own)) return 'block'
      if (project) return responseForCommittedAsset(withoutQuery(url), project.store)
      if (!root) return 'block'
      const file = fileOf(root, url.slice(own.length))
      if (file === undefined) return 'block'
      loaded.add(file)
      return workspaceFile(root, file)
    },
  }
}

function fileOf(root: string, address: string): string | undefined {
  try {
    return path.join(root, decodeURIComponent(withoutQuery(address)))
  } catch {
    return undefined
  }
}

/** Refuses links, folders and every way out of the tree. */
function workspaceFile(root: string, file: string): Response | 'block' {
  try {
    const { bytes } = safeFilesystem.readFile({
      root,
      path: file,
      maxBytes: Number.MAX_SAFE_INTEGER,
      label: 'Preview file',
    })
    const type = MIME_TYPES[path.extname(file).toLowerCase()] ?? 'application/octet-stream'
    return new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } })
  } catch {
    return 'block'
  }
}
