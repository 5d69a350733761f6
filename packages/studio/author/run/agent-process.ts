// The agent's command-line tool as a child process. It starts processes of its own (shells, tool servers), which must
// not outlive the run: they would go on writing into the working tree.
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import type { AuthorEnvironment } from '../runtime.ts'
import { linesOf } from './lines.ts'

const KILL_GRACE_MS = 5000
const KEPT_COMPLAINT = 4000

export type ProcessEnd = { kind: 'not-started' } | { kind: 'ended'; code: number | null; complaint: string }

export interface AgentProcess {
  lines: AsyncIterable<string>
  ended: Promise<ProcessEnd>
  /** Asks it to end, and ends it 5 s later; answers when it is gone. */
  terminate(): Promise<void>
}

export function startAgentProcess(
  cli: string,
  { args, env, input, cwd }: { args: string[]; env: AuthorEnvironment; input: string; cwd: string },
): AgentProcess {
  // A group of its own can be ended as a whole; Windows has none.
  const isGroup = process.platform !== 'win32'
  const child = spawn(cli, args, { cwd, env, detached: isGroup, windowsHide: true })
  let isGone = false
  const signal = (name: NodeJS.Signals) => {
    // Its number may belong to another process by now.
    if (isGone) return
    try {
      if (isGroup && child.pid) process.kill(-child.pid, name)
      else child.kill(name)
    } catch {
      // It is gone already.
    }
  }

  let complaint = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    complaint = (complaint + text).slice(0, KEPT_COMPLAINT)
  })
  // A tool that refuses its arguments ends before it has read its input.
  child.stdin.on('error', () => {})
  child.stdin.end(input)
  // What it left running would also hold its output open.
  child.on('exit', () => {
    signal('SIGKILL')
    isGone = true
  })

  const ended = endOf(child).then(
    (code): ProcessEnd => ({ kind: 'ended', code, complaint }),
    (): ProcessEnd => ({ kind: 'not-started' }),
  )
  return {
    lines: linesOf(child.stdout),
    ended,
    async terminate() {
      signal('SIGTERM')
      const impatience = setTimeout(() => signal('SIGKILL'), KILL_GRACE_MS).unref()
      await ended
      clearTimeout(impatience)
    },
  }
}

const endOf = (child: ChildProcessWithoutNullStreams) =>
  new Promise<number | null>((end, fail) => {
    child.on('close', end)
    child.on('error', fail)
  })
