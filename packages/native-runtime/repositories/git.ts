import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { safeEnvironment } from '../environment.ts'
import { harmlessSettings } from './harmless-settings.ts'

const run = promisify(execFile)

const QUIET = {
  GIT_OPTIONAL_LOCKS: '0',
  GIT_TERMINAL_PROMPT: '0',
  // A missing object could be fetched, and the repository says by which program. Older versions only know the second.
  GIT_NO_LAZY_FETCH: '1',
  GIT_ALLOW_PROTOCOL: '',
}

/** Reads with git; what a repository's own settings would start stays off. */
export async function git(root: string, args: string[]) {
  const at = ['-C', root]
  const { environment } = await harmlessSettings([at])
  const env = { ...safeEnvironment(), ...QUIET, ...environment }
  const { stdout } = await run('git', [...at, ...args], { env, maxBuffer: 64 * 1024 * 1024 })
  return stdout
}
