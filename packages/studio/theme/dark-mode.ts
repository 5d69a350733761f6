import path from 'node:path'
import { relatedSources } from '../bundle/related-sources.ts'

const OWN_DARK_DESIGN = /data-theme|dataset\.theme|prefers-color-scheme|light-dark\(|color-?scheme/i
const USES_ROLE = /var\(\s*--color-[\w-]/
/** A name has an end, so that a source full of their beginnings is read at once. */
const DEFINES_ROLE = /--color-[\w-]{1,100}["'`]?\s*:/

/** Whether a source has a dark design, its own or that of the workspace's theme. */
export const hasDarkDesign = (source: string): boolean =>
  OWN_DARK_DESIGN.test(source) || (USES_ROLE.test(source) && !DEFINES_ROLE.test(source))

/**
 * Only such a screen may be told to be dark. In any other the browser's dark ground and white letters would meet the
 * screen's own light surfaces.
 */
export function knowsDarkMode(workspaceRoot: string, sourcePath: string): boolean {
  for (const { text } of relatedSources(workspaceRoot, path.join(workspaceRoot, sourcePath)))
    if (hasDarkDesign(text)) return true
  return false
}
