// Answers of the studio scheme. A refusal never says why: generated code would learn from it.
import path from 'node:path'
import { blobFolder, readBlob } from '../workspace/checkpoints/blobs.ts'
import { headCheckpointOf } from '../workspace/checkpoints/reads.ts'
import { safeFilesystem } from '../workspace/files/safe-filesystem.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { CANVAS_FRAME_DOCUMENT } from './canvas-frame.ts'
import { workspaceDocumentCsp } from './document-policy.ts'
import { buildWorkspaceCanvasDocument } from './secure-document.ts'
import { parseCommittedAssetUrl } from './studio-address.ts'

const HTML = 'text/html; charset=utf-8'
/**
 * Also the list of what may be served: assetType throws for an extension that has no entry here.
 */
export const MIME_TYPES: Record<string, string> = {
  '.html': HTML,
  '.htm': HTML,
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.eot': 'application/vnd.ms-fontobject',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.m4a': 'audio/mp4',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
}

function assetType(assetPath: string): string {
  // In lower case, so that LOGO.PNG finds its type too.
  const type = MIME_TYPES[path.posix.extname(assetPath).toLowerCase()]
  if (!type) throw new Error('Asset type is not publishable')
  return type
}

/**
 * An answer without a policy of its own may load nothing if it is opened as a document.
 */
const securityHeaders = (cacheControl: string, policy = "default-src 'none'") => ({
  'Cache-Control': cacheControl,
  'Content-Security-Policy': policy,
  'Cross-Origin-Resource-Policy': 'cross-origin',
  'X-Content-Type-Options': 'nosniff',
})

/**
 * Made anew each time, because the body of a Response can be read only once. With no-store a
 * refusal doesn't outlive its cause in a cache.
 */
const refusal = () => new Response('Blocked', { status: 403, headers: securityHeaders('no-store') })

export interface ProjectAsset {
  setId: string
  contents: Uint8Array<ArrayBuffer>
  mimeType: string
}

function assetAnswer({ setId, contents, mimeType }: ProjectAsset, cacheControl: string): Response {
  // The table gives .html and .htm this same constant. Such pages are rebuilt as canvas documents
  // and get the policy of their set; other files go out byte for byte.
  const isPage = mimeType === HTML
  const body = isPage
    ? new TextEncoder().encode(buildWorkspaceCanvasDocument(new TextDecoder().decode(contents), null, setId))
    : contents
  // The length is that of the finished body, as a rebuilt page needn't be as long as its file.
  return new Response(body, {
    headers: {
      ...securityHeaders(cacheControl, isPage ? workspaceDocumentCsp(setId) : undefined),
      // Sandboxed frames have no origin of their own, and fonts, modules and fetched files need this to reach them.
      // Which documents may ask at all is their policy's business.
      'Access-Control-Allow-Origin': '*',
      'Content-Type': mimeType,
      'Content-Length': String(body.length),
    },
  })
}

/**
 * Takes a function, not a finished Response, so that whatever throws during the lookup or the
 * building is caught here and ends in the same refusal.
 */
function orRefusal(answer: () => Response): Response {
  try {
    return answer()
  } catch {
    return refusal()
  }
}

/** A file of the working tree as it is now. */
function readWorkspaceAsset(address: string, store: WorkspaceStore): ProjectAsset {
  const { setId, path: assetPath } = parseCommittedAssetUrl(address)
  const mimeType = assetType(assetPath)
  store.requireSet(setId)
  // Every step counts, not just the last: .cache/a.png is refused like img/.a.png.
  if (assetPath.split('/').some(step => step.startsWith('.')))
    throw new Error('Hidden workspace paths are not publishable')
  try {
    // The largest safe integer means that in practice no size limit applies here.
    const { bytes } = safeFilesystem.readFile({
      root: store.workspacePath(setId),
      path: store.workspacePath(setId, assetPath),
      maxBytes: Number.MAX_SAFE_INTEGER,
      label: 'Workspace asset',
    })
    return { setId, contents: new Uint8Array(bytes), mimeType }
  } catch (cause) {
    throw new Error('Workspace asset is not a plain file', { cause })
  }
}

/**
 * The file can change under the same address at any moment, so no copy may be kept. Committed
 * files use no-cache instead, which allows a stored copy but has it checked before reuse.
 */
export const responseForWorkspaceAsset = (address: string, store: WorkspaceStore): Response =>
  orRefusal(() => assetAnswer(readWorkspaceAsset(address, store), 'no-store'))

export interface CommittedAsset extends ProjectAsset {
  bytes: number
  sha256: string
}

/** A file of the accepted checkpoint, proved by its hash. */
export function resolveCommittedAsset(address: string, store: WorkspaceStore): CommittedAsset {
  const { setId, path: assetPath } = parseCommittedAssetUrl(address)
  const mimeType = assetType(assetPath)
  const head = headCheckpointOf(store, store.requireSet(setId))
  if (!head) throw new Error('Workspace has no accepted checkpoint')
  // Own keys only, so that nothing inherited from Object.prototype passes for a file.
  if (!Object.hasOwn(head.files, assetPath)) throw new Error('Committed asset not found')
  const reference = head.files[assetPath]!
  // Read from the blobs and not from the working tree, so edits made since the checkpoint don't
  // show.
  const contents = readBlob(blobFolder(store, setId), reference, 'Committed asset blob')
  // The reference contributes bytes and sha256. The contents come after it, so that no field of
  // the reference can replace them.
  return { setId, mimeType, ...reference, contents: new Uint8Array(contents) }
}

export const responseForCommittedAsset = (address: string, store: WorkspaceStore): Response =>
  orRefusal(() => assetAnswer(resolveCommittedAsset(address, store), 'no-cache'))

/**
 * The document is the same for every set; only its policy depends on the set.
 */
export const responseForCanvasFrame = (setId: string): Response =>
  new Response(CANVAS_FRAME_DOCUMENT, {
    headers: { ...securityHeaders('no-cache', workspaceDocumentCsp(setId)), 'Content-Type': HTML },
  })
