import path from 'node:path'
import { pathInside } from '../redaction/redact.ts'

/** Where the host lays down what the author reads; it is read-only while the author works. */
export const CONTEXT = '.quorvane/context'
export const ATTACHMENTS_DIRECTORY = `${CONTEXT}/attachments`
export const TEMPLATES_DIRECTORY = `${CONTEXT}/templates`

/** "/" between its segments; "." is the tree itself, and a path that leaves the tree is nothing. */
export function pathBelowTree(path: string): string | undefined {
  const given = path.trim().replaceAll('\\', '/')
  const segments = given.split('/')
  if (given.includes('\0') || /^(?:[A-Za-z]:)?\//.test(given) || segments.includes('..')) return undefined
  return segments.filter(segment => segment && segment !== '.').join('/') || '.'
}

/** A path that an agent gives to a tool. */
export function normalizePath(value: unknown): string {
  if (typeof value !== 'string') throw new Error('path must be a string')
  const path = value.trim() && pathBelowTree(value)
  if (!path) throw new Error('path must remain inside the design workspace')
  return path
}

/** Where a path that an agent tool reports lies in the tree; nothing for one outside of it. */
export const pathInTree = (root: string, reported: unknown): string | undefined =>
  typeof reported === 'string' && reported
    ? pathInside(root, path.resolve(root, reported)) || undefined
    : undefined
