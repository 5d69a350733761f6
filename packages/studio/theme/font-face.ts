/*
 * Defines what a valid font face record is and which media type belongs to its extension. Keys
 * beyond the listed ones are kept, so they still count when a revision is computed from parsed
 * faces.
 */
import { z } from 'zod'
import { SHA256 } from '../workspace/store/identifiers.ts'
import { isFontWeight } from './questions.ts'

export const FONT_MEDIA_TYPES = {
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
} as const
export type FontExtension = keyof typeof FONT_MEDIA_TYPES
/**
 * Own keys alone count, so an inherited name such as "toString" is no extension.
 */
export const isFontExtension = (value: string): value is FontExtension =>
  Object.hasOwn(FONT_MEDIA_TYPES, value)

export const fontFace = z.looseObject({
  family: z.string().refine(family => family.trim() !== ''),
  weight: z.string().refine(isFontWeight),
  style: z.enum(['normal', 'italic']),
  assetSha256: z.string().regex(SHA256),
  extension: z.enum(Object.keys(FONT_MEDIA_TYPES) as FontExtension[]),
})
export type ThemeFontFace = z.infer<typeof fontFace>
