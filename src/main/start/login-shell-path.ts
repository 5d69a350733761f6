// An application started from the Finder doesn't inherit the founder's PATH, so the agent tools installed
// there would not be found. The login shell is asked for it once.
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const MARK = '\x1e'
const PRINT_PATH = `printf '\\036QUORVANE_PATH=%s\\036' "$PATH"`

/** The value between the marks; whatever the login scripts print around it is ignored. */
export function pathFromShellOutput(output: string): string | null {
  const value = new RegExp(`${MARK}QUORVANE_PATH=([^${MARK}]*)${MARK}`).exec(output)?.[1]
  return value && !/[\r\n\0]/.test(value) ? value : null
}

export async function restoreLoginShellPath(
  environment: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
): Promise<void> {
  if (platform !== 'darwin') return
  const shell = environment.SHELL === '/bin/bash' ? '/bin/bash' : '/bin/zsh'
  try {
    const { stdout } = await promisify(execFile)(shell, ['-ilc', PRINT_PATH], {
      env: { ...environment },
      timeout: 3000,
      // An interactive shell ignores the polite signal.
      killSignal: 'SIGKILL',
      maxBuffer: 64 * 1024,
    })
    const path = pathFromShellOutput(stdout)
    if (path) environment.PATH = path
  } catch {
    // Without an answer the application keeps the PATH it has.
  }
}
