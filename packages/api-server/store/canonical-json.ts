import { createHash } from 'node:crypto'

/** JSON with sorted keys and no blanks, so equal payloads have equal text whatever their key order. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(item => canonicalJson(item ?? null)).join(',')}]`
  if (value === null || typeof value !== 'object') return JSON.stringify(value) ?? 'null'
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`)
  return `{${members.join(',')}}`
}

export const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

/** What the founder's approval names: the exact payload that was on screen. */
export const actionHash = (payload: unknown) => sha256(canonicalJson(payload))
