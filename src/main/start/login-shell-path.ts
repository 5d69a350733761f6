// An application started from the Finder doesn't inherit the founder's PATH, so the agent tools installed
// there would not be found. The login shell is asked for it once.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'

const MARK = '\x1e'
const PRINT_PATH = `printf '\\036QUORVANE_PATH=%s\\036' "$PATH"`
const PATIENCE_MS = 3000
const MOST_BYTES = 64 * 1024

/** The value between the marks; whatever the login scripts print around it is ignored. */
export function pathFromShellOutput(output: string): string | null {
  const value = new RegExp(`${MARK}QUORVANE_PATH=([^${MARK}]*)${MARK}`).exec(output)?.[1]
  return value && !/[\r\n\0]/.test(value) ? value : null
}

/** What the shell prints; nothing when it fails, takes too long or says too much. */
async function ask(shell: string, env: NodeJS.ProcessEnv): Promise<string> {
  // In a session of its own: an interactive shell takes our terminal, and one that is killed never gives it back.
  const child = spawn(shell, ['-ilc', PRINT_PATH], { env, detached: true, stdio: ['ignore', 'pipe', 'pipe'] })
  const end = () => {
    // An interactive shell ignores the polite signal.
    child.kill('SIGKILL')
    // What its scripts have started may hold these open.
    child.stdout.destroy()
    child.stderr.destroy()
  }
  const listen = (stream: Readable) => {
    const heard = { bytes: Buffer.alloc(0) }
    stream.on('data', (piece: Buffer) => {
      heard.bytes = Buffer.concat([heard.bytes, piece])
      if (heard.bytes.length > MOST_BYTES) end()
    })
    return heard
  }
  const [output, errors] = [listen(child.stdout), listen(child.stderr)]
  const timer = setTimeout(end, PATIENCE_MS)
  const [code] = await once(child, 'close').finally(() => clearTimeout(timer))
  const answered = code === 0 && Math.max(output.bytes.length, errors.bytes.length) <= MOST_BYTES
  return answered ? output.bytes.toString() : ''
}

export async function restoreLoginShellPath(
  environment: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
): Promise<void> {
  if (platform !== 'darwin') return
  const shell = environment.SHELL === '/bin/bash' ? '/bin/bash' : '/bin/zsh'
  try {
    const path = pathFromShellOutput(await ask(shell, { ...environment }))
    if (path) environment.PATH = path
  } catch {
    // Without an answer the application keeps the PATH it has.
  }
}
