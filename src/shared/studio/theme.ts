// A workspace's theme as the Design screen sees it.
import type { ThemeSource } from '../codebases.ts'

export interface ThemeFontFace {
  family: string
  weight: string
  style: 'normal' | 'italic'
  assetSha256: string
  extension: '.woff' | '.woff2' | '.ttf' | '.otf'
}

export interface ThemeProvenanceFile {
  path: string
  sha256: string
  bytes: number
}

/** Where a theme's values come from. */
export type ThemeSourceRecord =
  | { kind: 'manual' }
  | { kind: 'preset'; presetId: string }
  | { kind: 'imported-design'; setId: string; setName: string; files: ThemeProvenanceFile[] }
  | { kind: 'codebase'; codebaseId: string; codebaseName: string; files: ThemeProvenanceFile[] }

export interface ThemeMetadata {
  schemaVersion: 1
  revision: string
  updatedAt: string
  source: ThemeSourceRecord
  fontFaces: ThemeFontFace[]
}

export interface ThemeChange {
  name: string
  from: string
  to: string
}

export interface ThemeProposalSummary {
  id: string
  metadata: ThemeMetadata
  changes: ThemeChange[]
  /** Names that still have no value. */
  unsourced: string[]
  warnings: string[]
}

/** A codebase that a theme can be read from. */
export interface ThemeCodebase {
  id: string
  name: string
  available: boolean
  themeSources: (Pick<ThemeSource, 'id' | 'kind' | 'relativePath'> & { available: boolean })[]
}

export interface ThemeSnapshot {
  revision: string | null
  source: ThemeSourceRecord | null
  fontFaces: ThemeFontFace[]
  proposal: ThemeProposalSummary | null
  codebases: ThemeCodebase[]
  /** The theme read that runs in the background. */
  run: { running: boolean; error: string | null }
}

/** A design note that waits for the founder's yes. */
export interface Promotion {
  id: string
  kind: 'like' | 'dislike' | 'graveyard'
  text: string
  why: string
  workspaceSlug: string
}

export interface WorkingDoc {
  likes: string[]
  dislikes: string[]
  graveyard: { what: string; why: string }[]
}
