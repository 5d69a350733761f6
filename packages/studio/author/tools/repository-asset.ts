// Copies images and fonts of the founder's own code, and images that they attached, into a design. The author names a
// path; what may leave the repository is decided here, and the bytes never pass through the author.
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { z } from 'zod'
import { sha256 } from '../../workspace/files/hashed.ts'
import { safeFilesystem } from '../../workspace/files/safe-filesystem.ts'
import type { AuthorImage, CopiedAsset, NativeCreatorDeps, RepositoryAsset } from '../creator.ts'
import type { HostTool, RepositoryRow, RepositoryRuntime } from '../runtime.ts'
import { toolSchema } from '../tool-schema.ts'
import { LONGEST_SIDE } from './content.ts'
import { attachedImage } from './reference-images.ts'

const ASSET_EXTENSION = /\.(?:png|jpe?g|gif|webp|avif|svg|ico|woff2?|ttf|otf|eot)$/i
const HIDDEN_OR_SECRET = /^(?:\.|(?:secret|credential)s?(?:\.|$))/i
const MAX_ASSET_BYTES = 32 * 1024 * 1024

export type Repositories = () => readonly RepositoryRow[] | Promise<readonly RepositoryRow[]>

const studioRepositoryAssetSchema = z.strictObject({
  repo: z.string().optional().describe('Exact registered repository name from list_repositories.'),
  path: z
    .string()
    .min(1)
    .describe(
      'Repository-relative path; in a folder of repositories it begins with the source root. Without repo also the path of an attached image from list_reference_images.',
    ),
  destination: z
    .string()
    .min(1)
    .describe('Design workspace path under assets/, with the same file extension.'),
})

export const copyRepositoryAssetTool = (
  { copyRepositoryAsset, onEvent }: NativeCreatorDeps,
  images: readonly AuthorImage[],
  root: string,
): HostTool => ({
  name: 'copy_repository_asset',
  description:
    'Copy an image or font from a registered repository into assets/, byte for byte, or an image that the founder attached. Takes tracked files, and files of installed dependencies under node_modules. Returns the destination, byte count and source hash, never the bytes.',
  readOnly: false,
  inputSchema: toolSchema(studioRepositoryAssetSchema),
  async invoke(input) {
    const asset = studioRepositoryAssetSchema.parse(input)
    const image = !asset.repo && images.find(({ path }) => path === asset.path)
    if (!image && !copyRepositoryAsset)
      throw new Error('Repository asset copying is unavailable in this session')
    const copied = image
      ? await copyAttachedImage(root, image, asset.destination)
      : await copyRepositoryAsset!(asset)
    onEvent({ type: 'workspace_changed', paths: [copied.path] })
    return copied
  },
})

const EXTENSIONS: Record<string, string[]> = {
  'image/png': ['.png'],
  'image/jpeg': ['.jpg', '.jpeg'],
  'image/webp': ['.webp'],
}

async function copyAttachedImage(root: string, image: AuthorImage, given: string) {
  const attached = attachedImage(image)
  if (!attached) throw new Error('attached image not found or invalid')
  const destination = assetPath(given)
  const extensions = EXTENSIONS[attached.mediaType]!
  if (!destination.startsWith('assets/') || !extensions.includes(extensionOf(destination)))
    throw new Error(`Copy this image under assets/ as a ${extensions[0]} file`)
  return writeAsset(root, destination, await forScreens(attached.bytes))
}

/** Each screen carries its pictures within itself, and two photos of a phone would make it too large to be kept. */
async function forScreens(bytes: Buffer): Promise<Buffer> {
  const { default: sharp } = await import('sharp')
  const { width, height } = await sharp(bytes).metadata()
  if (Math.max(width, height) <= LONGEST_SIDE) return bytes
  return sharp(bytes).rotate().resize(LONGEST_SIDE, LONGEST_SIDE, { fit: 'inside' }).toBuffer()
}

const extensionOf = (file: string) => path.posix.extname(file).toLowerCase()

function writeAsset(workspaceRoot: string, destination: string, bytes: Buffer) {
  const tree = realpathSync(workspaceRoot)
  safeFilesystem.atomicWrite({
    root: tree,
    path: path.join(tree, destination),
    bytes,
    maxBytes: MAX_ASSET_BYTES,
    label: destination,
  })
  return { path: destination, bytes: bytes.length, sha256: sha256(bytes) }
}

export function assetPath(given: string): string {
  const segments = given.split('/')
  if (
    /[\\\0:]/.test(given) ||
    segments.some(segment => !segment || HIDDEN_OR_SECRET.test(segment)) ||
    !ASSET_EXTENSION.test(given)
  )
    throw new Error('Use a relative image or font path without hidden, credential or parent directories')
  return given
}

export async function copyStudioRepositoryAsset(
  runtime: Pick<RepositoryRuntime, 'resolveRepo' | 'isRepoRow' | 'gitRootsOf' | 'git'>,
  repositories: Repositories,
  workspaceRoot: string,
  asset: RepositoryAsset,
): Promise<CopiedAsset> {
  const sourcePath = assetPath(asset.path)
  const destination = assetPath(asset.destination)
  if (!destination.startsWith('assets/') || extensionOf(destination) !== extensionOf(sourcePath))
    throw new Error('Copy assets under assets/ using the source file extension')

  const row = runtime.resolveRepo({ repositories: await repositories() }, asset.repo)
  if (!runtime.isRepoRow(row))
    throw new Error('Choose an available registered repository from list_repositories')
  const roots = await runtime.gitRootsOf(row.localPath)
  const source = roots.find(({ label }) => label === undefined || sourcePath.startsWith(`${label}/`))
  if (!source) throw new Error('Asset path must identify a registered repository source root')
  const inside = source.label === undefined ? sourcePath : sourcePath.slice(source.label.length + 1)
  if (!inside.split('/').includes('node_modules')) await assertTracked(runtime, source.root, inside)

  const root = realpathSync(source.root)
  const { bytes } = safeFilesystem.readFile({
    root,
    path: path.join(root, inside),
    maxBytes: MAX_ASSET_BYTES,
    label: sourcePath,
  })
  const isStillThere = (await repositories()).some(
    ({ id, localPath }) => id === row.id && localPath === row.localPath,
  )
  if (!isStillThere) throw new Error('Repository is no longer registered for this workspace')

  return { repository: row.fullName, sourcePath, ...writeAsset(workspaceRoot, destination, bytes) }
}

async function assertTracked({ git }: Pick<RepositoryRuntime, 'git'>, root: string, file: string) {
  await git(root, ['--literal-pathspecs', 'ls-files', '--error-unmatch', '--', file]).catch(() => {
    throw new Error('Asset must be tracked or belong to an installed dependency under node_modules')
  })
}
