import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, it } from 'vitest'
import { watchScript } from './guard.ts'

it.skipIf(process.platform === 'win32')(
  'on a Mac ends the tools that ran last, with what they started',
  async () => {
    const start = () => spawn('sh', ['-c', 'sleep 600 & echo $!; wait'])
    const [tool, other] = [start(), start()]
    const [child] = await once(tool.stdout, 'data')
    const guard = spawn('/bin/sh', ['-c', watchScript('darwin')], { stdio: ['pipe', 'ignore', 'inherit'] })
    guard.stdin.end(`MARK=1\n${other.pid}\n${other.pid} ${tool.pid}\n${tool.pid}\n`)
    await once(guard, 'exit')
    await expect.poll(() => tool.signalCode).toBe('SIGKILL')
    await expect.poll(() => isRunning(Number(child))).toBe(false)
    expect(other.signalCode).toBe(null)
    other.kill()
  },
)

function isRunning(pid: number) {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
