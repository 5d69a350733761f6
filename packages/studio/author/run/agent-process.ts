import type { AuthorEnvironment, AuthorRuntime } from '../runtime.ts'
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
  { turnProcesses }: Pick<AuthorRuntime, 'turnProcesses'>,
  cli: string,
  { args, env, input, cwd }: { args: string[]; env: AuthorEnvironment; input: string; cwd: string },
): AgentProcess {
  const processes = turnProcesses()
  const child = processes.start(cli, args, { cwd, env })
  let complaint = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    complaint = (complaint + text).slice(0, KEPT_COMPLAINT)
  })
  // A tool that refuses its arguments ends before it has read its input.
  child.stdin.on('error', () => {})
  child.stdin.end(input)
  // What it left running would go on writing into the working tree, and hold its output open.
  const endOthers = () =>
    void processes.end().catch(error => console.warn('[studio] Processes of a turn may still run.', error))
  child.on('exit', endOthers)

  const ended = new Promise<ProcessEnd>(end => {
    child.on('close', code => end({ kind: 'ended', code, complaint }))
    child.on('error', () => end({ kind: 'not-started' }))
  })
  return {
    lines: linesOf(child.stdout),
    ended,
    async terminate() {
      child.kill()
      const impatience = setTimeout(endOthers, KILL_GRACE_MS).unref()
      await ended
      clearTimeout(impatience)
    },
  }
}
