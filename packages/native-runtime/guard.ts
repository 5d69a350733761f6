// Agent tools go on working when Quorvane is killed, with nobody to ask and nobody to tell. A shell that waits for our
// end then ends every process that carries our mark. (Windows has no such shell; there the tools stop when they next
// report.)
import { type ChildProcess, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'

const NAME = 'QUORVANE_OWNER'

const END_ON_LINUX = `
for file in $(grep -lzxF "$mark" /proc/[0-9]*/environ); do
  process="\${file#/proc/}"
  kill -9 "\${process%/environ}"
done`

/**
 * There nobody is shown another program's environment: it knows the tools by their numbers, and what they started. Each
 * stands still first, lest it start more or leave its own behind.
 */
const END_ON_MAC = `
end() {
  kill -STOP "$1"
  started=$(ps -A -o pid= -o ppid= | awk -v parent="$1" '$2 == parent { print $1 }')
  kill -9 "$1"
  for process in $started; do end "$process"; done
}
for tool in $tools; do end "$tool"; done`

/** Reads the mark, then which tools run now, until our end of the line is closed. */
export const watchScript = (platform = process.platform) => `
read -r mark
while read -r now; do tools="$now"; done
${platform === 'linux' ? END_ON_LINUX : END_ON_MAC}`

let guard: ReturnType<typeof startGuard> | undefined
const tools = new Set<number>()

/** What marks a process as ours; the first call sets the guard. */
export function guarded(): Record<string, string> {
  if (process.platform === 'win32') return {}
  guard ??= startGuard()
  return { [NAME]: guard.id }
}

/** An agent tool that has just started. */
export function guardTool(tool: ChildProcess) {
  const { pid } = tool
  if (!pid) return
  const tell = () => guard?.line.write(`${[...tools].join(' ')}\n`)
  tools.add(pid)
  tell()
  tool.once('exit', () => {
    tools.delete(pid)
    tell()
  })
}

function startGuard() {
  const id = randomUUID()
  const watcher = spawn('/bin/sh', ['-c', watchScript()], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    env: { PATH: process.env.PATH },
  })
  watcher.on('error', () => {})
  watcher.stdin.on('error', () => {})
  watcher.stdin.write(`${NAME}=${id}\n`)
  // It outlives us by a moment, and must not keep us alive.
  watcher.unref()
  ;(watcher.stdin as unknown as { unref(): void }).unref()
  return { id, line: watcher.stdin }
}
