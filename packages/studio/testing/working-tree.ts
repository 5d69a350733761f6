/*
 * Writes a map of relative file names and contents into a fresh temporary folder, and has Vitest
 * delete that folder when the running test finishes.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { onTestFinished } from 'vitest'

/** A project's working tree that lives as long as the test. */
export function workingTree(files: Record<string, string | Buffer>): string {
  // The temporary folder may itself lie behind a link, as on macOS; the real path compares equal
  // to paths that were resolved.
  const root = realpathSync(mkdtempSync(path.join(tmpdir(), 'quorvane-bundle-')))
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  for (const [name, content] of Object.entries(files)) {
    const file = path.join(root, name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, content)
  }
  return root
}
