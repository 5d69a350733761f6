// The processes of one turn. Agent tools start shells that start servers, some of which leave their parents; nothing of
// a turn may outlive it, so each carries a mark in its environment by which it is found again. (macOS shows nobody
// the mark: there a program stays whose parent has ended before the turn.)
import {
  type ChildProcess,
  type ChildProcessWithoutNullStreams,
  execFile,
  type SpawnOptionsWithoutStdio,
  spawn,
} from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { readdir, readFile, readlink } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { howToStart } from '../command-scripts.ts'
import { guardTool } from '../guard.ts'

const run = promisify(execFile)
const PATIENCE_MS = 1000
const LOOK_AGAIN_MS = 50

export function turnProcesses() {
  const mark = `QUORVANE_TURN=${randomUUID()}`
  const [name, value] = mark.split('=') as [string, string]
  /** Only while they live: the system gives a number again. */
  const roots = new Set<number>()

  async function living(known: Iterable<number> = []) {
    const [parents, marked] = await Promise.all([processParents(), markedProcesses(mark).catch(() => [])])
    const found = new Set([...roots, ...known, ...marked].filter(pid => parents.has(pid)))
    // Parents don't always come before their children, so look until nothing new turns up.
    for (let size = -1; size !== found.size; ) {
      size = found.size
      for (const [pid, parent] of parents) if (found.has(parent)) found.add(pid)
    }
    return found
  }

  return {
    start(
      command: string,
      args: readonly string[],
      options: SpawnOptionsWithoutStdio,
    ): ChildProcessWithoutNullStreams {
      const { program, first, shell } = howToStart(command)
      const env = { ...options.env, [name]: value }
      const child = spawn(program, [...first, ...args], {
        ...options,
        env,
        shell,
        windowsHide: true,
      })
      const { pid } = child
      guardTool(child)
      if (pid) {
        roots.add(pid)
        child.once('exit', () => roots.delete(pid))
        if (process.platform === 'win32') endsWithAll(child, () => roots.has(pid))
      }
      return child
    },
    /** The programs that run now, where the system tells. */
    async programs() {
      if (process.platform !== 'linux') return []
      const files = [...(await living())].map(pid => readlink(`/proc/${pid}/exe`).catch(() => ''))
      return (await Promise.all(files)).filter(Boolean)
    },
    /** Ends whatever is left: asks first, then insists. */
    async end() {
      if (process.platform === 'win32') {
        await Promise.all([...roots].map(endTree))
        return
      }
      let left = await living()
      // Begins only now: on a slow machine the first look alone takes longer.
      const deadline = Date.now() + PATIENCE_MS
      for (; left.size > 0; left = await living(left)) {
        for (const pid of left) signal(pid, Date.now() < deadline ? 'SIGTERM' : 'SIGKILL')
        if (Date.now() > deadline + PATIENCE_MS) return
        await wait(LOOK_AGAIN_MS)
      }
    },
  }
}
export type TurnProcesses = ReturnType<typeof turnProcesses>

/** On Windows: a process and all that it started. */
const endTree = (pid: number) => run('taskkill', ['/pid', `${pid}`, '/T', '/F']).catch(() => {})

/** There only the process itself would end, and what it started holds on to its output. */
function endsWithAll(child: ChildProcess, lives: () => boolean) {
  const endItself = child.kill.bind(child)
  child.kill = signal => {
    if (!lives()) return false
    void endTree(child.pid!).then(() => endItself(signal))
    return true
  }
}

function signal(pid: number, name: NodeJS.Signals) {
  try {
    process.kill(pid, name)
  } catch {
    // It ended by itself.
  }
}

/** Every living process with its parent; one that only waits to be buried doesn't count. */
async function processParents() {
  const look = () => run('ps', ['-A', '-o', 'pid=,ppid=,stat='])
  // Ctrl+C, pressed again while all this ends, reaches the first look as well.
  const { stdout } = await look().catch(look)
  const rows = stdout.trim().split('\n')
  return new Map(
    rows.flatMap(row => {
      const [pid, parent, state = ''] = row.trim().split(/\s+/)
      return state.startsWith('Z') ? [] : [[Number(pid), Number(parent)] as const]
    }),
  )
}

/** Processes whose environment holds the mark. */
async function markedProcesses(mark: string) {
  if (process.platform !== 'linux') {
    const options = { maxBuffer: 64 * 1024 * 1024 }
    const { stdout } = await run('ps', ['-A', '-E', '-ww', '-o', 'pid=,command='], options)
    const rows = stdout.split('\n').filter(row => row.includes(mark))
    return rows.map(row => Number.parseInt(row, 10))
  }
  const pids = (await readdir('/proc')).filter(name => /^\d+$/.test(name))
  const environments = await Promise.all(
    pids.map(pid => readFile(`/proc/${pid}/environ`, 'utf8').catch(() => '')),
  )
  return pids.filter((_, index) => environments[index]?.includes(mark)).map(Number)
}
