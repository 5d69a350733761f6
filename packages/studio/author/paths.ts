import path from 'node:path'
import { pathInside } from '../redaction/redact.ts'

/** Where the host lays down what the author reads; it is read-only while the author works. */
export const CONTEXT = '.quorvane/context'
export const ATTACHMENTS_DIRECTORY = `${CONTEXT}/attachments`
export const TEMPLATES_DIRECTORY = `${CONTEXT}/templates`

/** A path that stays below the working tree, "/" between its segments; "." is the tree itself. */
export function normalizePath(value: unknown): string {
  if (typeof value !== 'string') throw new Error('path must be a string')
  const given = value.trim().replaceAll('\\', '/')
  const segments = given.split('/')
  if (!given || given.includes('\0') || /^(?:[A-Za-z]:)?\//.test(given) || segments.includes('..'))
    throw new Error('path must remain inside the design workspace')
  return segments.filter(segment => segment && segment !== '.').join('/') || '.'
}

/** Where a path that an agent tool reports lies in the tree; nothing for one outside of it. */
export const pathInTree = (root: string, reported: unknown): string | undefined =>
  typeof reported === 'string' && reported
    ? pathInside(root, path.resolve(root, reported)) || undefined
    : undefined
