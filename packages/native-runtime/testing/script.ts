// The words in which a test says what a model hears and answers.
import type { IncomingHttpHeaders, ServerResponse } from 'node:http'

/** What a tool sent to its model for one answer. */
export interface Heard {
  tool: 'claude' | 'codex'
  model: string
  /** The system's words, the tool's own included. */
  instructions: string
  /** What founders (or a lead agent) said, oldest first. */
  said: string[]
  /** What the agent's tools answered, oldest first. */
  results: string[]
  /** The tool wants the conversation shortened; no script needs to answer that. */
  compacts: boolean
  headers: IncomingHttpHeaders
  /** All of it, as it came. */
  body: string
}

export interface Question {
  question: string
  header: string
  options: { label: string; description: string }[]
}

/** One answer of the model; the tool acts on it and comes back for the next. */
export type Answer = (
  | { /** Several pieces stream one after the other. */ say: string | string[]; thinking?: string }
  | { /** A shell command. */ run: string /** Asks to leave Codex's sandbox. */; escalated?: boolean }
  | { /** A file with its whole content. */ write: string; content: string }
  | { /** A tool of Quorvane's. */ host: string; input?: Record<string, unknown> }
  | { ask: Question[] }
  | {
      /** A tool by the agent tool's own name, Codex's with its namespace before a dot. */ tool: string
      /** A text for the tools of Codex that take one, such as scripts in which its usual model calls all others. */
      input: Record<string, unknown> | string
    }
  | { /** The plan's limit. */ limitUntil: Date }
  | { refuse: number; message?: string }
  | { silent: true }
) & {
  /** Milliseconds before the answer. */
  after?: number
}

/** The newest value of a field in what tools answered. */
export function answered(results: string[], field: string): string {
  const found = results.flatMap(result => new RegExp(`"${field}":\\s*"([^"]+)"`).exec(result)?.[1] ?? [])
  if (!found.length) throw new Error(`No tool answered with ${field}: ${results.join('\n')}`)
  return found.at(-1)!
}

/** Writes a file of the studio project that a designer works in. */
export const writeInProject =
  (file: string, content: string) =>
  ({ body }: Heard): Answer => {
    const [tree] = /[^"\\\s]*\/sets\/set-[\w-]+\/workspace/.exec(body)!
    return { write: `${tree}/${file}`, content }
  }

export type Spoken = Exclude<Answer, { limitUntil: Date } | { refuse: number } | { silent: true }>
export type Refused = Extract<Answer, { limitUntil: Date } | { refuse: number }>

export type Step = Answer | ((heard: Heard) => Answer | Promise<Answer>)

/** Sends server-sent events. */
export function eventStream(response: ServerResponse) {
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  return (type: string, data: object) => {
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`)
  }
}
