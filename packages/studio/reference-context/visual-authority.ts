// Finds the company's existing design for an initiative, and shows it to the author: its source files, and pictures of
// the screens that matter for what is asked.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import type { ExecutePreview } from '../preview/preview.ts'
import { previewWorkspace } from '../preview/preview-workspace.ts'
import type { ActiveTheme } from '../theme/metadata.ts'
import { canvasModeInput } from '../workspace/canvases/canvas-mode.ts'
import { readWorkspaceCheckpointFile } from '../workspace/checkpoints/reads.ts'
import type { WorkspaceSet } from '../workspace/store/records.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { readableHead, unlessDamaged } from './frozen-files.ts'
import { designsFromOutside, importAuthority } from './import-authority.ts'
import type { FrozenFile } from './initiative-packet.ts'

const TALLEST = 1200
const DESIGN_SYSTEM = /design system|style guide|ui kit/

/** A picture of a screen that the API server keeps for devices without the import. */
export interface VisualReference {
  name: string
  sourcePath: string
  dataBase64: string
}

type Referable = Pick<WorkspaceScreen, 'name' | 'sourcePath'>

/** The three screens nearest to the words of the request; the design system's own always count. */
export function referenceScreens<Screen extends Referable>(
  screens: readonly Screen[],
  prompt: string,
  includeScreens: boolean,
): Screen[] {
  const words = new Set(prompt.toLowerCase().match(/[a-z]{4,}/g))
  const score = ({ name, sourcePath }: Screen) => {
    const text = `${name} ${sourcePath}`.toLowerCase()
    const named = [...words].filter(word => text.includes(word)).length
    return 10 * named + (DESIGN_SYSTEM.test(text) ? 15 : 0)
  }
  return screens
    .filter(screen => includeScreens || !screen.sourcePath.startsWith('screens/'))
    .map(screen => ({ screen, score: score(screen) }))
    .sort((a, b) => b.score - a.score)
    .slice(0, 3)
    .map(({ screen }) => screen)
}

/** An import whose project has another id by now is known by its files. */
function importWithFiles(store: WorkspaceStore, slug: string, theme: ActiveTheme | null) {
  const source = theme?.metadata.source
  if (source?.kind !== 'imported-design' || !source.files.length) return undefined
  const holders = designsFromOutside(store, slug).filter(({ id }) => {
    const files = readableHead(store, id)?.files
    return source.files.every(({ path, sha256 }) => files?.[path]?.sha256 === sha256)
  })
  return holders.length === 1 ? holders[0] : undefined
}

export interface VisualAuthority {
  project: WorkspaceSet | undefined
  remote: VisualReference[]
  notes: string[]
}

export function findVisualAuthority(
  store: WorkspaceStore,
  slug: string,
  theme: ActiveTheme | null,
  remoteReferences: readonly VisualReference[],
  prompt: string,
): VisualAuthority {
  const source = theme?.metadata.source
  const imports = designsFromOutside(store, slug)
  const isImportedTheme = source?.kind === 'imported-design'
  const known = isImportedTheme
    ? (imports.find(({ id }) => id === source.setId) ?? importWithFiles(store, slug, theme))
    : importAuthority(store, slug, source)
  // A product that was never recreated to the end has nothing to show.
  const saved = (project?: WorkspaceSet) => (project && readableHead(store, project.id) ? project : undefined)
  if (saved(known)) return { project: known, remote: [], notes: [] }
  const remote = referenceScreens(remoteReferences, prompt, true)
  if (!isImportedTheme || remote.length) return { project: undefined, remote, notes: [] }
  return {
    project: imports.length === 1 ? saved(imports[0]) : undefined,
    remote,
    notes: [
      'The official theme points to a revision of an import that is not available here. Any import named below is supporting reference, not an exact copy: resolve differences with the frozen production source, and claim no exact match with the design system.',
    ],
  }
}

const OWN_TEXTS = new Set(['DESIGN.md', 'TOKENS.md', 'BRIEF.md'])

/**
 * The authority's own source, without what was designed in the studio since. Where the room doesn't hold it all, the
 * largest files are left out: those are films and photos.
 */
export function designSources(store: WorkspaceStore, { id, origin }: WorkspaceSet, room: number) {
  const isReference = (path: string) =>
    !/^(?:\.quorvane|references)\//.test(path) &&
    !OWN_TEXTS.has(path) &&
    (origin === 'code' || !path.startsWith('screens/'))
  const head = readableHead(store, id)!
  const own = Object.entries(head.files).filter(([path]) => isReference(path))
  const files: FrozenFile[] = []
  const leftOut: string[] = []
  let left = room
  for (const [path, { bytes: size, sha256: hash }] of own.sort(([, a], [, b]) => a.bytes - b.bytes)) {
    left -= size
    const bytes = left >= 0 && unlessDamaged(() => readWorkspaceCheckpointFile(store, id, head, path))
    if (bytes) files.push({ path: `references/design/${path}`, bytes, hash })
    else leftOut.push(path)
  }
  return { files, leftOut }
}

/**
 * A screen as it looks in its own project, where its paths lead to its files. A page with a fault still shows the
 * design, so any picture will do; nothing when it gives none.
 */
export async function pictureOf(
  workspaceRoot: string,
  screen: WorkspaceScreen,
  execute: ExecutePreview,
  widest = screen.width,
): Promise<Buffer | undefined> {
  const viewport = { width: Math.min(screen.width, widest), height: Math.min(screen.height, TALLEST) }
  const preview = await previewWorkspace(
    { workspaceRoot, sourcePath: screen.sourcePath, ...canvasModeInput(screen), viewport, vision: true },
    execute,
  ).catch(() => null)
  if (!preview?.screenshot) return undefined
  return Buffer.from(preview.screenshot.slice(preview.screenshot.indexOf(',') + 1), 'base64')
}

export const authorityNote = ({ id, name, origin, headCheckpoint }: WorkspaceSet): string =>
  origin === 'code'
    ? `The existing product, recreated from its code, is “${name}” (${id}, checkpoint ${headCheckpoint}). Its screens, shared components, styles and assets are in \`references/design\`.`
    : `The company’s imported design is “${name}” (${id}, checkpoint ${headCheckpoint}). Its own source, shared components, styles and assets are in \`references/design\`; screens that were generated later are left out.`
