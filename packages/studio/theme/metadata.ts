/*
 * Decides whether a stored stylesheet and its metadata may be served together. The metadata is
 * parsed first, then the stylesheet must be canonical, and last the revision is computed again
 * from the stylesheet and the parsed font faces. The schemas are loose, so unknown keys survive
 * parsing and those of a font face take part in that hash.
 */
import { z } from 'zod'
import { SHA256 } from '../workspace/store/identifiers.ts'
import { fontFace } from './font-face.ts'
import { themeRevision } from './revision.ts'
import { isCanonicalTheme } from './stylesheet.ts'

const hash = z.string().regex(SHA256)
const named = z.string().min(1)

/**
 * The path is relative with forward slashes: "css/a.css" passes, while "/a.css", "css//a.css" and
 * "../a.css" fail on an empty or ".." segment.
 */
const provenanceFile = z.looseObject({
  path: z
    .string()
    .refine(
      path => !path.includes('\\') && path.split('/').every(segment => segment !== '' && segment !== '..'),
    ),
  sha256: hash,
  bytes: z.int().min(0),
})

const source = z.discriminatedUnion('kind', [
  z.looseObject({ kind: z.literal('manual') }),
  // No longer written; the theme authority converts it or sets it aside.
  z.looseObject({ kind: z.literal('preset'), presetId: named }),
  z.looseObject({
    kind: z.literal('imported-design'),
    setId: named,
    setName: named,
    files: z.array(provenanceFile),
  }),
  z.looseObject({
    kind: z.literal('codebase'),
    codebaseId: named,
    codebaseName: named,
    files: z.array(provenanceFile),
  }),
])

export const themeMetadata = z.looseObject({
  schemaVersion: z.literal(1),
  revision: hash,
  updatedAt: z.string().refine(text => !Number.isNaN(Date.parse(text))),
  source,
  fontFaces: z.array(fontFace),
})

export type ThemeProvenanceFile = z.infer<typeof provenanceFile>
export type ThemeSourceRecord = z.infer<typeof source>
export type ThemeMetadata = z.infer<typeof themeMetadata>

/** A stored theme that may be served. */
export interface ActiveTheme {
  css: string
  metadata: ThemeMetadata
}

/** The theme when its metadata is valid, its stylesheet canonical and its revision its own. */
export function servableTheme(css: string, metadata: unknown): ActiveTheme | null {
  const parsed = themeMetadata.safeParse(metadata)
  if (!parsed.success || !isCanonicalTheme(css)) return null
  // The hash covers the stylesheet and font faces, not updatedAt or source, so those two can
  // change without a new revision. A mismatch gives null, not an error.
  return parsed.data.revision === themeRevision(css, parsed.data.fontFaces)
    ? { css, metadata: parsed.data }
    : null
}
