// Finds the company's existing design for an initiative, and shows it to the author: its source files, and pictures of
// the screens that matter for what is asked.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import type { ExecutePreview } from '../preview/preview.ts'
import { previewWorkspace } from '../preview/preview-workspace.ts'
import type { ActiveTheme } from '../theme/metadata.ts'
import { canvasModeInput } from '../workspace/canvases/canvas-mode.ts'
import { readAcceptedWorkspaceFiles } from '../workspace/checkpoints/reads.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import type { WorkspaceSet } from '../workspace/store/records.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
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
  const holders = designsFromOutside(store, slug).filter(({ headCheckpoint, id }) => {
    if (headCheckpoint === null) return false
    const files = readAcceptedWorkspaceFiles(store, id)
    return source.files.every(({ path, sha256: hash }) => {
      const bytes = files.get(path)
      return bytes !== undefined && sha256(bytes) === hash
    })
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
  if (known) return { project: known, remote: [], notes: [] }
  const remote = referenceScreens(remoteReferences, prompt, true)
  if (!isImportedTheme || remote.length) return { project: undefined, remote, notes: [] }
  return {
    project: imports.length === 1 ? imports[0] : undefined,
    remote,
    notes: [
      'The official theme points to a revision of an import that is not available here. Any import named below is supporting reference, not an exact copy: resolve differences with the frozen production source, and claim no exact match with the design system.',
    ],
  }
}

const OWN_TEXTS = new Set(['DESIGN.md', 'TOKENS.md', 'BRIEF.md'])

/** The authority's own source, without what was designed in the studio since. */
export function designSources(store: WorkspaceStore, { id, origin }: WorkspaceSet): FrozenFile[] {
  const isReference = (path: string) =>
    !/^(?:\.quorvane|references)\//.test(path) &&
    !OWN_TEXTS.has(path) &&
    (origin === 'code' || !path.startsWith('screens/'))
  return [...readAcceptedWorkspaceFiles(store, id)]
    .filter(([path]) => isReference(path))
    .map(([path, bytes]) => ({ path: `references/design/${path}`, bytes, hash: sha256(bytes) }))
}

/** Renders the copy in the project's own tree, so that what the author sees is what it can read. */
export async function renderReference(
  workspaceRoot: string,
  screen: WorkspaceScreen,
  execute: ExecutePreview,
): Promise<Buffer> {
  const { name, sourcePath, width, height } = screen
  const preview = await previewWorkspace(
    {
      workspaceRoot,
      sourcePath: `references/design/${sourcePath}`,
      ...canvasModeInput(screen),
      viewport: { width, height: Math.min(height, TALLEST) },
      vision: true,
    },
    execute,
  )
  if (!preview.ok || !preview.screenshot) {
    const errors = preview.consoleErrors.map(({ message }) => message).join('; ')
    throw new Error(`Could not render existing reference ${name}: ${errors}`)
  }
  return Buffer.from(preview.screenshot.slice(preview.screenshot.indexOf(',') + 1), 'base64')
}

export const authorityNote = ({ id, name, origin, headCheckpoint }: WorkspaceSet): string =>
  origin === 'code'
    ? `The existing product, recreated from its code, is “${name}” (${id}, checkpoint ${headCheckpoint}). Its screens, shared components, styles and assets are in \`references/design\`.`
    : `The company’s imported design is “${name}” (${id}, checkpoint ${headCheckpoint}). Its own source, shared components, styles and assets are in \`references/design\`; screens that were generated later are left out.`
