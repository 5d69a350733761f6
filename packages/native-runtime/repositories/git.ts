import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { safeEnvironment } from '../environment.ts'

const run = promisify(execFile)

/** Reads with git; what a repository's own settings would start stays off. */
export async function git(root: string, args: string[], maxBuffer = 64 * 1024 * 1024) {
  const { stdout } = await run(
    'git',
    ['-c', 'core.fsmonitor=false', '-c', 'core.hooksPath=/dev/null', '-C', root, ...args],
    { env: { ...safeEnvironment(), GIT_OPTIONAL_LOCKS: '0', GIT_TERMINAL_PROMPT: '0' }, maxBuffer },
  )
  return stdout
}
