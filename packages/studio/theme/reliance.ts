// A theme of the retired preset kind stays only where a project would lose its look without it.
import { lstatSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { SOURCELESS_FOLDERS } from '../workspace/tree/snapshot.ts'
import { THEME_CONTRACT } from './questions.ts'

const SOURCE = /\.(tsx|ts|jsx|js|mjs|css|html)$/
const LARGEST_SOURCE = 2 * 1024 * 1024

interface Projects {
  listSets(workspaceSlug: string): { id: string }[]
  workspacePath(setId: string): string
}

function entriesOf(directory: string) {
  try {
    return readdirSync(directory, { withFileTypes: true })
  } catch {
    return []
  }
}

/** The source files of a working tree; links are neither followed nor read. */
export function sources(directory: string): string[] {
  return entriesOf(directory).flatMap(entry => {
    const file = path.join(directory, entry.name)
    if (entry.isDirectory()) return SOURCELESS_FOLDERS.has(entry.name) ? [] : sources(file)
    const size = entry.isFile() && SOURCE.test(entry.name) && lstatSync(file, { throwIfNoEntry: false })?.size
    return size !== false && size !== undefined && size <= LARGEST_SOURCE ? [file] : []
  })
}

// Used without a fallback and not defined by the project itself.
const VARIABLES = THEME_CONTRACT.variables.map(name => ({
  used: new RegExp(`var\\(\\s*${name}\\s*\\)`),
  defined: new RegExp(`${name}["'\`]?\\s*:`),
}))
const CLASSES = THEME_CONTRACT.classes.map(name => ({
  used: new RegExp(`(?:^|[\\s"'\`])${name}(?:[\\s"'\`]|$)`, 'm'),
  defined: new RegExp(`\\.${name}\\s*[{,:]`),
}))

const reliesOnTheme = (text: string) =>
  [...VARIABLES, ...CLASSES].some(({ used, defined }) => used.test(text) && !defined.test(text))

export const storedThemeReliedOn = (projects: Projects, workspaceSlug: string): boolean =>
  projects.listSets(workspaceSlug).some(({ id }) => {
    const files = sources(projects.workspacePath(id))
    return reliesOnTheme(files.map(file => readFileSync(file, 'utf8')).join('\n'))
  })
