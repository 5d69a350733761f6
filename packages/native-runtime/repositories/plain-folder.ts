// The files of a folder in which there is no git to ask.
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { gitIgnoreTest } from '@quorvane/operating-contracts'
import { readTextInside } from './read-inside.ts'

export type OnIgnored = (path: string) => void

const MAX_LISTED = 50_000

export const ASIDE =
  /(^|\/)(node_modules|vendor|dist|build|out|coverage|__\w+__)\/|\.(test|spec|stories|min|d)\.\w+$|[\\\0]/

/** The folders that are left out where no `.gitignore` names them, in git's words. */
export const UNLISTED = ['.*', 'node_modules', 'vendor', 'dist', 'build', 'out', 'coverage', '__*__']

export async function filesWithoutGit(top: string, onIgnored: OnIgnored = () => {}): Promise<string[]> {
  const files: string[] = []
  const folders = ['']
  const rules = new Map<string, string>()
  const isIgnored = gitIgnoreTest(file => rules.get(file))
  for (const folder of folders) {
    // One that a program keeps to itself, such as a database, is left out.
    const entries = await readdir(path.join(top, folder), { withFileTypes: true }).catch(() => [])
    const own = `${folder}.gitignore`
    if (entries.some(({ name }) => name === '.gitignore'))
      rules.set(own, await readTextInside(top, own).catch(() => ''))
    for (const entry of entries) {
      const inside = `${folder}${entry.name}${entry.isDirectory() ? '/' : ''}`
      if (isIgnored(inside)) onIgnored(inside)
      else if (entry.isFile()) files.push(inside)
      else if (entry.isDirectory() && !entry.name.startsWith('.') && !ASIDE.test(inside)) folders.push(inside)
    }
    if (files.length > MAX_LISTED) break
  }
  return files
}
