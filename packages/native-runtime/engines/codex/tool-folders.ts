// What Codex's commands need to see of the disk besides their working folder.
import os from 'node:os'
import path from 'node:path'
import type { PreparedTurn } from '../engine-run.ts'

/**
 * On macOS `git`, `make`, `python3` and the compilers in `/usr/bin` only start Apple's own: those in Xcode, which Codex
 * shows its commands with the other applications, or these. The second folder holds the link that says which.
 */
const APPLE_TOOLS = ['/Library/Developer/CommandLineTools', '/private/var/select']

/**
 * There git gives up over settings that the sandbox hides, and looks in both places: also for a file without any, which it
 * names nowhere. Elsewhere it takes them for missing.
 */
const gitSettings = ({ XDG_CONFIG_HOME }: PreparedTurn['environment']) => [
  path.join(os.homedir(), '.gitconfig'),
  path.join(XDG_CONFIG_HOME || path.join(os.homedir(), '.config'), 'git/config'),
]

/** Where Codex itself and the programs on the search path are installed; never what lies in a home folder at large. */
export async function toolFolders(
  {
    environment,
    processes,
    foundersGitFiles = [],
  }: Pick<PreparedTurn, 'environment' | 'processes'> & Partial<Pick<PreparedTurn, 'foundersGitFiles'>>,
  platform = process.platform,
) {
  // Through whatever links and starters: the sandbox calls Codex itself.
  const own = (await processes.programs()).filter(program => path.basename(program).startsWith('codex'))
  const bins = (environment.PATH ?? '').split(path.delimiter)
  const shared =
    platform === 'darwin' ? [...APPLE_TOOLS, ...gitSettings(environment), ...foundersGitFiles] : []
  return [...new Set([...own.map(path.dirname), ...bins.flatMap(installation), ...shared])]
}

/** Where version managers keep starters of programs; the programs themselves lie beside them, and no keys do. */
const STARTERS = /\/(?:(?:\.?\w+env|\.?asdf|mise)\/shims|\.volta\/bin)$/

/** A package needs those that it was installed with, and `bin` what lies beside it. */
function installation(folder: string) {
  const home = os.homedir()
  if (folder === home) return []
  const packages = `${path.sep}node_modules${path.sep}`
  const end = folder.lastIndexOf(packages)
  if (end >= 0) return [folder.slice(0, end + packages.length - 1)]
  const beside = path.dirname(folder)
  if (STARTERS.test(folder) && beside !== home)
    // asdf keeps the founder's choice of versions in the home folder itself.
    return path.basename(beside).endsWith('asdf') ? [beside, path.join(home, '.tool-versions')] : [beside]
  if (path.basename(folder) !== 'bin' || beside === path.parse(folder).root) return [folder]
  // Beside `~/.cargo/bin` or `~/.local/bin` lie keys, too. Programs that npm installs there only lead to its packages.
  const isPrivate = beside === home || path.dirname(beside) === home
  return isPrivate ? [folder, path.join(beside, 'lib/node_modules')] : [beside]
}
