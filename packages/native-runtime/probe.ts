import { execFile } from 'node:child_process'
import { constants } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import type { Engine, RuntimeProbe } from './runtime.ts'

const run = promisify(execFile)
const LABELS: Record<Engine, string> = { claude: 'Claude Code', codex: 'Codex' }
const ENDINGS = process.platform === 'win32' ? ['.exe', '.cmd', ''] : ['']

async function findOnPath(name: string) {
  for (const folder of (process.env.PATH ?? '').split(path.delimiter).filter(path.isAbsolute)) {
    for (const ending of ENDINGS) {
      const file = path.join(folder, name + ending)
      const runs = await access(file, constants.X_OK).then(
        async () => (await stat(file)).isFile(),
        () => false,
      )
      if (runs) return file
    }
  }
  return undefined
}

/** Whether the agent tool is installed and answers; a missing tool is a state, never a failure. */
export async function probeNativeRuntime(engine: Engine): Promise<RuntimeProbe> {
  const label = LABELS[engine]
  const file = await findOnPath(engine)
  if (!file) return { engine, state: 'missing', detail: `${label} is not installed on this device.` }
  try {
    // Command scripts of Windows only run through its shell, which wants the path quoted.
    const shell = file.endsWith('.cmd')
    const { stdout } = await run(shell ? `"${file}"` : file, ['--version'], {
      timeout: 10_000,
      maxBuffer: 64 * 1024,
      shell,
    })
    const version = /\d+\.\d+\S*/.exec(stdout)?.[0]
    return { engine, state: 'ready', path: file, detail: `${label} is ready.`, ...(version && { version }) }
  } catch (error) {
    const reason = error instanceof Error ? error.message.split('\n')[0] : 'no answer'
    return { engine, state: 'broken', path: file, detail: `${label} did not answer: ${reason}` }
  }
}
