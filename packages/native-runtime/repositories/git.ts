import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { safeEnvironment } from '../environment.ts'

const run = promisify(execFile)

const OFF = ['-c', 'core.fsmonitor=false', '-c', 'core.hooksPath=/dev/null']
const QUIET = {
  GIT_OPTIONAL_LOCKS: '0',
  GIT_TERMINAL_PROMPT: '0',
  // A missing object could be fetched, and the repository says by which program. Older versions only know the second.
  GIT_NO_LAZY_FETCH: '1',
  GIT_ALLOW_PROTOCOL: '',
}

/** Reads with git; what a repository's own settings would start stays off. */
export async function git(root: string, args: string[], maxBuffer = 64 * 1024 * 1024) {
  const options = { env: { ...safeEnvironment(), ...QUIET }, maxBuffer }
  const at = [...OFF, '-C', root]
  const filters = await run(
    'git',
    [...at, 'config', '--name-only', '-z', '--get-regexp', '^filter\\.'],
    options,
  )
    .then(({ stdout }) => stdout.split('\0').filter(Boolean))
    .catch(error => {
      // Git answers 1 when there are none.
      if (error.code === 1) return []
      throw error
    })
  // Git would take the rest of such a name for the value, and run the filter.
  if (filters.some(name => name.includes('=')))
    throw new Error('This repository has a filter that can’t be kept off.')
  const { stdout } = await run(
    'git',
    [...filters.flatMap(name => ['-c', `${name}=`]), ...at, ...args],
    options,
  )
  return stdout
}
