// Agent tools go on working when Quorvane is killed, with nobody to ask and nobody to tell. A shell that waits for our
// end then ends every process that carries our mark. (Windows has no such shell; there the tools stop when they next
// report.)
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'

const NAME = 'QUORVANE_OWNER'

const END_ON_LINUX = `
for file in $(grep -lzxF "$mark" /proc/[0-9]*/environ); do
  process="\${file#/proc/}"
  kill -9 "\${process%/environ}"
done`

/** A search for the mark as it stands would find and end itself first, with half of the others still to tell. */
const END_ON_MAC = `
ps -A -E -ww -o pid=,command= | grep "[Q]\${mark#Q}" | while read -r pid _; do kill -9 "$pid"; done`

/** Reads the mark, then nothing more until our end of the line is closed. */
export const watchScript = (platform = process.platform) => `
read -r mark
while read -r _; do :; done
${platform === 'linux' ? END_ON_LINUX : END_ON_MAC}`

let mark: string | undefined

/** What marks a process as ours; the first call sets the guard. */
export function guarded(): Record<string, string> {
  if (process.platform === 'win32') return {}
  mark ??= startGuard()
  return { [NAME]: mark }
}

function startGuard() {
  const id = randomUUID()
  const guard = spawn('/bin/sh', ['-c', watchScript()], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    env: { PATH: process.env.PATH },
  })
  guard.on('error', () => {})
  guard.stdin.on('error', () => {})
  guard.stdin.write(`${NAME}=${id}\n`)
  // It outlives us by a moment, and must not keep us alive.
  guard.unref()
  ;(guard.stdin as unknown as { unref(): void }).unref()
  return id
}
