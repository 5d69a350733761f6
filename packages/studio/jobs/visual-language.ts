// The workspace's design in a form that travels: its theme with the fonts, and pictures of its imported design, so that
// another device can design in the same language.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ExecutePreview } from '../preview/preview.ts'
import { importAuthority } from '../reference-context/import-authority.ts'
import { pictureOf, type VisualReference } from '../reference-context/visual-authority.ts'
import type { FontExtension } from '../theme/font-face.ts'
import { type ActiveTheme, servableTheme, type ThemeMetadata } from '../theme/metadata.ts'
import { canonicalJson } from '../theme/revision.ts'
import type { StudioStore } from '../theme/studio-store.ts'
import { validateTheme } from '../theme/stylesheet.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { readJson } from '../workspace/files/json.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'

const MARKER = 'visual-language.json'
const MAX_REFERENCES = 4
const MAX_REFERENCE_BYTES = 2 * 1024 ** 2
const REFERENCE_WIDTH = 1280
const DESIGN_SYSTEM = /design system|style guide|ui kit/

export interface VisualLanguage {
  revision: string
  theme: { document: { css: string }; metadata: ThemeMetadata }
  fonts: { sha256: string; extension: FontExtension; dataBase64: string }[]
  references: (VisualReference & { sha256: string; bytes: number })[]
}

export async function collectVisualLanguage(input: {
  store: WorkspaceStore
  studioStore: StudioStore
  workspaceSlug: string
  activeTheme: ActiveTheme | null
  execute: ExecutePreview
}): Promise<VisualLanguage | null> {
  const { activeTheme, studioStore } = input
  // What came from another device is that one's to publish, with the pictures that only it has.
  if (!activeTheme || activeTheme.metadata.revision === adopted(input.studioStore).theme) return null
  const { css, metadata } = activeTheme
  const faces = new Map(metadata.fontFaces.map(face => [`${face.assetSha256}${face.extension}`, face]))
  const fonts = [...faces.values()].map(({ assetSha256, extension }) => ({
    sha256: assetSha256,
    extension,
    dataBase64: readFileSync(studioStore.themeAssetPath(assetSha256, extension)).toString('base64'),
  }))
  const references = await renderReferences(input, metadata)
  const revision = sha256(
    canonicalJson({ theme: metadata.revision, references: references.map(reference => reference.sha256) }),
  )
  return { revision, theme: { document: { css }, metadata }, fonts, references }
}

async function renderReferences(
  { store, workspaceSlug, execute }: Parameters<typeof collectVisualLanguage>[0],
  { source }: ThemeMetadata,
): Promise<VisualLanguage['references']> {
  const authority = importAuthority(store, workspaceSlug, source)
  if (!authority) return []
  const screens = authority.screens.filter(
    ({ sourcePath }) => authority.origin === 'code' || !sourcePath.startsWith('screens/'),
  )
  const showsSystem = (screen: (typeof screens)[number]) =>
    DESIGN_SYSTEM.test(`${screen.name} ${screen.sourcePath}`.toLowerCase())
  const references: VisualLanguage['references'] = []
  for (const screen of [...screens.filter(showsSystem), ...screens.filter(one => !showsSystem(one))]) {
    if (references.length === MAX_REFERENCES) break
    const { name, sourcePath } = screen
    const png = await pictureOf(store.workspacePath(authority.id), screen, execute, REFERENCE_WIDTH)
    if (png && png.length <= MAX_REFERENCE_BYTES)
      references.push({
        name,
        sourcePath,
        sha256: sha256(png),
        bytes: png.length,
        dataBase64: png.toString('base64'),
      })
  }
  return references
}

const markerFile = (studioStore: StudioStore) => join(studioStore.rootPath(), MARKER)

const adopted = (studioStore: StudioStore): { revision?: unknown; theme?: unknown } =>
  readJson(markerFile(studioStore)) ?? {}

/**
 * Lets a device design in the published language where it has no look of its own: it knows nothing of the workspace
 * yet, or has the language from another device too. Answers the pictures for its designer.
 */
export function followVisualLanguage(
  {
    store,
    studioStore,
    workspaceSlug,
    activeTheme,
  }: Omit<Parameters<typeof collectVisualLanguage>[0], 'execute'>,
  language: VisualLanguage,
): VisualReference[] {
  const isUnknown = !store.listSets(workspaceSlug).some(({ headCheckpoint }) => headCheckpoint)
  const follows = activeTheme ? activeTheme.metadata.revision === adopted(studioStore).theme : isUnknown
  if (!follows) return []
  adoptVisualLanguage(studioStore, language)
  return language.references
}

/** Installs a language that another device published; false when it is here already. Nothing is written of a bad one. */
export function adoptVisualLanguage(studioStore: StudioStore, language: VisualLanguage): boolean {
  if (adopted(studioStore).revision === language.revision) return false
  const { css } = language.theme.document
  if (typeof css !== 'string')
    throw new Error(
      'This workspace published an older theme format. Reconnect the Mac so it publishes the theme again.',
    )
  const theme = servableTheme(css, language.theme.metadata)
  if (!theme) throw new Error(['The published theme is not valid:', ...validateTheme(css)].join('\n'))
  const fonts = language.fonts.map(font => {
    const bytes = Buffer.from(font.dataBase64, 'base64')
    if (sha256(bytes) !== font.sha256) throw new Error(`Font bytes do not match their hash: ${font.sha256}`)
    return { ...font, bytes }
  })
  for (const { sha256: hash, extension, bytes } of fonts)
    writeFileSync(studioStore.themeAssetPath(hash, extension), bytes)
  studioStore.writeThemeState(theme.css, theme.metadata)
  const marker = { schemaVersion: 1, revision: language.revision, theme: theme.metadata.revision }
  writeFileSync(markerFile(studioStore), `${JSON.stringify(marker)}\n`)
  return true
}
