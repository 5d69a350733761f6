// A repository may come from anywhere, and its settings name programs that git starts even to tell its state. What the
// founder has set for all repositories stays; what one repository adds to that is taken back.
import { execFile } from 'node:child_process'
import os from 'node:os'
import path from 'node:path'
import { promisify } from 'node:util'
import { type Environment, safeEnvironment } from '../environment.ts'
import { neededFilters } from './filters.ts'

const run = promisify(execFile)

const ALWAYS = [
  ['core.fsmonitor', 'false'],
  ['core.hooksPath', '/dev/null'],
  ['protocol.ext.allow', 'never'],
] as const

/**
 * A folder that only looks like a repository would be taken for one. Package managers need that, for what they fetch
 * with git: an agent's tool itself asks before git runs in such a folder, or keeps that in its sandbox.
 */
const WHERE_NOBODY_INSTALLS = [['safe.bareRepository', 'explicit']] as const

/** Settings that name programs, and the value with which git starts none, or only its own. */
const HARMLESS: [RegExp, string][] = [
  [/^filter\./, ''],
  [/^lfs\.(extension\.|customtransfer\.|standalonetransferagent$)/, ''],
  [/^diff\..*\.textconv$/, 'cat'],
  [/^gpg\.(.*\.)?program$/, ''],
  [/^gpg\.ssh\.defaultkeycommand$/, ''],
  [/^(core\.pager|pager\..*)$/, 'cat'],
  [/^(core|sequence)\.editor$/, ':'],
  [/^merge\..*\.driver$/, 'git merge-file --marker-size=%L %A %O %B'],
  [/^trailer\..*\.(command|cmd)$/, ''],
  [/^core\.alternaterefscommand$/, 'true'],
  [/^(man|browser)\..*\.cmd$/, 'true'],
  [/^core\.askpass$/, ''],
  [/^core\.sshcommand$/, 'ssh'],
  [/^credential\.(.*\.)?helper$/, ''],
]

/** Nothing takes these back, or they can change what the others say. */
const STUBBORN =
  /^(diff\.(external|.*\.command)$|core\.gitproxy$|remote\..*\.(uploadpack|receivepack)$|hook\.|includeif\.)/

interface Setting {
  name: string
  value: string
  isOwn: boolean
  /** Whether the founder has set it for all repositories. */
  isFounders: boolean
  /** Which says it. */
  file: string
}

/** All that holds in a repository, weakest first; without one what the founder has set. */
async function settingsOf(repository: string[]): Promise<Setting[]> {
  const args = [...repository, 'config', '--list', '--show-scope', '--show-origin', '-z']
  const { stdout } = await run('git', args, { env: safeEnvironment(), maxBuffer: 64 * 1024 * 1024 })
  const parts = stdout.split('\0')
  return parts.flatMap((scope, index) => {
    if (index % 3 || !scope) return []
    const file = path.resolve(repository[1]!, parts[index + 1]!.replace(/^file:/, ''))
    const [name = '', ...value] = parts[index + 2]!.split('\n')
    const isOwn = scope === 'local' || scope === 'worktree'
    return { name, value: value.join('\n'), isOwn, isFounders: scope === 'global', file }
  })
}

const placeOf = ({ value, file }: Setting) =>
  path.resolve(path.dirname(file), value.replace(/^~(?=\/)/, os.homedir()))

export interface HarmlessSettings {
  /** For every git that works in these repositories. */
  environment: Environment
  /** What can still have git start a program, as the founder reads it: "diff.external = difft". */
  stubborn: string[]
  /** Files that are read as settings, wherever they lie. */
  included: string[]
  /** Files in which the founder has set what holds for all repositories. */
  founders: string[]
  /** Folders that git shows, instead of those in which the repositories lie. */
  workTrees: string[]
}

/** Each repository is given as the arguments by which git finds it. Whoever may work there needs more of git. */
export async function harmlessSettings(
  repositories: string[][],
  { mayWork = false } = {},
): Promise<HarmlessSettings> {
  const stubborn = new Set<string>()
  const read = repositories.map(repository =>
    settingsOf(repository).catch(error => {
      // What can't be read could say anything; without git nothing reads it.
      if (error.code !== 'ENOENT') stubborn.add('settings that can’t be read')
      return []
    }),
  )
  const settings = (await Promise.all(read)).flat()
  const theirs = settings.filter(({ isOwn }) => isOwn)
  const places = (wanted: RegExp) => theirs.filter(({ name }) => wanted.test(name)).map(placeOf)
  const values: (readonly [string, string])[] = [...ALWAYS, ...(mayWork ? [] : WHERE_NOBODY_INSTALLS)]
  for (const { name, value } of theirs) if (STUBBORN.test(name)) stubborn.add(`${name} = ${value}`)
  const harmless = new Map(
    theirs.flatMap(({ name }) => {
      const known = HARMLESS.find(([pattern]) => pattern.test(name))
      return known ? [[name, known[1]] as const] : []
    }),
  )
  const named = theirs.map(({ name, value }) => [name, value] as const)
  for (const needed of neededFilters(named, mayWork)) harmless.set(...needed)
  for (const [name, harmlessValue] of harmless) {
    const founders = settings.filter(setting => setting.name === name && !setting.isOwn)
    for (const value of new Set([harmlessValue, ...founders.map(({ value }) => value)]))
      values.push([name, value])
  }
  const numbered = values.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${index}`, name],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ])
  return {
    environment: { GIT_CONFIG_COUNT: `${values.length}`, ...Object.fromEntries(numbered) },
    stubborn: [...stubborn],
    included: places(/^include(if\..*)?\.path$/),
    founders: [...new Set(settings.flatMap(({ isFounders, file }) => (isFounders ? [file] : [])))],
    workTrees: places(/^core\.worktree$/),
  }
}
