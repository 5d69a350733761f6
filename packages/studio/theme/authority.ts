// The only way a proposed theme becomes the workspace's theme.
import { lstatSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import type { ThemeProposalSummary } from '@shared/studio/theme.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { SHA256 } from '../workspace/store/identifiers.ts'
import { isFontExtension } from './font-face.ts'
import type { ActiveTheme, ThemeMetadata } from './metadata.ts'
import { servableTheme, themeMetadata } from './metadata.ts'
import { placeholderNames } from './questions.ts'
import { themeRevision } from './revision.ts'
import type { StudioStore } from './studio-store.ts'
import { formatTheme, parseTheme } from './stylesheet.ts'

/**
 * A file of exactly this size, 10485760 bytes, still passes.
 */
const LARGEST_FONT = 10 * 1024 * 1024

/**
 * A file offered as the source of a font. Hash and extension together tie it to a face in the
 * metadata; the path isn't read until the proposal is applied.
 */
export interface ThemeFontAsset {
  sourcePath: string
  sha256: string
  extension: string
}

export interface ThemeProposal extends ThemeProposalSummary {
  css: string
  /**
   * Revision of the theme that the proposal started from, or null if there was none. It must equal
   * the active revision at the time of applying.
   */
  baseRevision: string | null
  metadata: ThemeMetadata
  fontAssets: ThemeFontAsset[]
}

/**
 * Holds one proposal at a time: staging another replaces the one before.
 */
export interface ThemeAuthority {
  active(): ActiveTheme | null
  proposal(): ThemeProposalSummary | null
  stageProposal(proposal: ThemeProposal): ThemeProposalSummary
  applyProposal(proposalId: string): ActiveTheme
  discardProposal(proposalId: string): boolean
}

interface ThemeAuthorityInput {
  store: StudioStore
  /** ISO 8601. */
  now(): string
  randomId(): string
  /** Whether a project of the workspace would change its look without the stored theme. */
  relyOnStoredTheme(): boolean
}

/**
 * The copy is deep, so a caller that edits a summary doesn't change the pending proposal.
 */
const summaryOf = ({ id, metadata, changes, unsourced, warnings }: ThemeProposal): ThemeProposalSummary =>
  structuredClone({ id, metadata, changes, unsourced, warnings })

/**
 * The order of checks matters: the entry is examined without following a link, its size is limited
 * before it is loaded into memory, and the hash is then taken from the very bytes that are
 * returned for copying.
 */
function readProposedFont(asset: ThemeFontAsset): Buffer {
  if (!SHA256.test(asset.sha256) || !isFontExtension(asset.extension))
    throw new Error('Proposed font metadata is invalid')
  const file = lstatSync(asset.sourcePath, { throwIfNoEntry: false })
  if (!file) throw new Error('Proposed font source is unavailable')
  if (!file.isFile()) throw new Error('Proposed font source is not a regular file')
  if (file.size > LARGEST_FONT) throw new Error('Proposed font source exceeds 10 MiB')
  const bytes = readFileSync(asset.sourcePath)
  if (sha256(bytes) !== asset.sha256) throw new Error('Proposed font hash mismatch')
  return bytes
}

/**
 * Null stands for a missing entry as well as for one that isn't a regular file, such as a link or
 * a folder.
 */
function managedFont(file: string): Buffer | null {
  return lstatSync(file, { throwIfNoEntry: false })?.isFile() ? readFileSync(file) : null
}

export function createThemeAuthority(input: ThemeAuthorityInput): ThemeAuthority {
  const { store } = input
  // Kept in memory only, so a staged proposal ends with this authority.
  let pending: ThemeProposal | null = null

  /** Every font is checked before the first is copied. */
  function adoptFonts({ metadata, fontAssets }: ThemeProposal) {
    // An offered asset takes precedence over the managed copy. A face without one needs a managed
    // copy with the right hash, and then nothing is copied for it. Assets that match no face are
    // never read.
    const copies = metadata.fontFaces.flatMap(face => {
      const { assetSha256, extension } = face
      const managed = store.themeAssetPath(assetSha256, extension)
      const asset = fontAssets.find(font => font.sha256 === assetSha256 && font.extension === extension)
      if (asset) return [{ managed, bytes: readProposedFont(asset), hash: assetSha256 }]
      const stored = managedFont(managed)
      if (!stored || sha256(stored) !== assetSha256)
        throw new Error(`Proposed font asset ${assetSha256}${extension} is missing`)
      return []
    })
    for (const { managed, bytes, hash } of copies) {
      // Looked up inside the loop because two faces may share a file: if weights 400 and 700 have
      // the same hash and extension, the first copies it and the second finds it in place.
      const stored = managedFont(managed)
      if (stored && sha256(stored) !== hash) throw new Error('Managed font asset hash mismatch')
      if (!stored) copyFont(managed, bytes)
    }
  }

  // Writes next to the target and renames, so nobody can read a half-written font under the
  // managed name.
  function copyFont(managed: string, bytes: Buffer) {
    const temporary = `${managed}.${input.randomId()}.tmp`
    try {
      // The `wx` flag fails if the temporary name is taken, and flushing puts the bytes on disk
      // before the rename makes them visible.
      writeFileSync(temporary, bytes, { flag: 'wx', mode: 0o600, flush: true })
      renameSync(temporary, managed)
    } finally {
      // After a successful rename there is nothing left to remove, which `force` lets pass.
      rmSync(temporary, { force: true })
    }
  }

  // Reading can write: a stored preset is either set aside, giving null, or rewritten as a manual
  // theme. Other themes are returned as they were read.
  function active(): ActiveTheme | null {
    const stored = store.readThemeState()
    if (!stored) return null
    const theme = servableTheme(stored.css, stored.metadata)
    // Throwing instead of returning null keeps `applyProposal` from taking an unreadable theme for
    // an absent one and writing over it.
    if (!theme) throw new Error('The workspace theme could not be read')
    if (theme.metadata.source.kind !== 'preset') return theme
    if (!input.relyOnStoredTheme()) {
      store.setThemeAside()
      return null
    }
    // Once the source is manual, later reads return at the check above and don't ask about
    // reliance again.
    const kept: ActiveTheme = { css: theme.css, metadata: { ...theme.metadata, source: { kind: 'manual' } } }
    store.writeThemeState(kept.css, kept.metadata)
    return kept
  }

  return {
    active,
    proposal: () => pending && summaryOf(pending),

    stageProposal(proposal) {
      // Each check comes before `pending` is assigned, so a refused proposal leaves the earlier
      // one staged.
      if (!proposal.id.trim()) throw new Error('Theme proposal id is required')
      if (!themeMetadata.safeParse(proposal.metadata).success)
        throw new Error('Theme proposal metadata is invalid')
      const unset = placeholderNames(proposal.css)
      if (unset.length) throw new Error(`The theme has no value for ${unset.join(', ')}`)
      // The clone cuts the proposal off from later changes by the caller. The CSS is formatted
      // here because the revision is later computed from this text.
      pending = { ...structuredClone(proposal), css: formatTheme(parseTheme(proposal.css)) }
      return summaryOf(pending)
    },

    applyProposal(proposalId) {
      if (pending?.id !== proposalId) throw new Error('Theme proposal is no longer current')
      // Null matches null when no theme is stored. If the base is null and a theme has since
      // appeared, or the revisions differ, the proposal is refused but stays pending.
      if (pending.baseRevision !== (active()?.metadata.revision ?? null))
        throw new Error('The theme changed after this proposal was made; extract again')
      const { css } = pending
      const revision = themeRevision(css, pending.metadata.fontFaces)
      // The computed revision takes the place of the one that came with the proposal.
      const theme = servableTheme(css, { ...pending.metadata, revision })
      if (!theme) throw new Error('Theme proposal is invalid')
      // Fonts come before the theme so that a stored theme doesn't name a font that failed to
      // arrive. The proposal is cleared last, so an error in any step leaves it available for
      // another try.
      adoptFonts(pending)
      theme.metadata.updatedAt = input.now()
      store.writeThemeState(css, theme.metadata)
      pending = null
      return structuredClone(theme)
    },

    discardProposal(proposalId) {
      // Comparing ids keeps a late request from discarding a newer proposal.
      if (pending?.id !== proposalId) return false
      pending = null
      return true
    },
  }
}
