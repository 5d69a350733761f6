// What a theme's author leaves in the run's folder beside the stylesheet.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import { isFontWeight } from '../theme/questions.ts'
import { entryAt } from '../workspace/files/durable.ts'
import type { FontDeclaration } from './font-assets.ts'
import { FONTS_FILE, UNSOURCED_FILE } from './prompts.ts'

/** A missing file holds nothing. */
export function readJsonArray(path: string, label: string): unknown[] {
  if (!entryAt(path)) return []
  let value: unknown
  try {
    value = JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    throw new Error(`The theme run wrote a ${label} that is not JSON`)
  }
  if (!Array.isArray(value)) throw new Error(`The theme run wrote a ${label} that is not a list`)
  return value
}

export const unsourcedNames = (folder: string): string[] =>
  readJsonArray(join(folder, UNSOURCED_FILE), UNSOURCED_FILE).filter(entry => typeof entry === 'string')

const declaration = z.object({
  family: z.string().refine(family => family.trim() !== ''),
  weight: z.string().refine(isFontWeight),
  style: z.enum(['normal', 'italic']),
  declaredIn: z.string(),
  specifier: z.string(),
})

/** None when the author wrote no such file: the theme's fonts then stay as they are. */
export function fontDeclarations(folder: string): FontDeclaration[] | null {
  const path = join(folder, FONTS_FILE)
  if (!entryAt(path)) return null
  return readJsonArray(path, FONTS_FILE).map(entry => {
    const read = declaration.safeParse(entry)
    if (!read.success) throw new Error(`The theme run wrote a malformed ${FONTS_FILE} entry`)
    const { declaredIn: file, ...font } = read.data
    return { ...font, file, line: 0 }
  })
}
