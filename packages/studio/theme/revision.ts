// The revision of a theme travels between machines, so the hashed text must come out the same on every one: keys sort
// by one fixed collation, never by the founder's language.
import { sha256 } from '../workspace/files/hashed.ts'
import type { ThemeFontFace } from './font-face.ts'

const collator = new Intl.Collator('en')
const byKey = ([a]: [string, unknown], [b]: [string, unknown]) => collator.compare(a, b) || (a < b ? -1 : 1)

export function canonicalJson(value: unknown): string {
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return JSON.stringify(value)
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) throw new Error('Theme revision cannot contain a non-finite number')
    return JSON.stringify(value)
  }
  if (typeof value !== 'object') throw new Error(`Theme revision cannot contain ${typeof value}`)
  if (Array.isArray(value)) return `[${Array.from(value, item => canonicalJson(item ?? null)).join(',')}]`
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(byKey)
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`).join(',')}}`
}

export const themeRevision = (css: string, fontFaces: readonly ThemeFontFace[]): string =>
  sha256(canonicalJson({ css, fontFaces }))
