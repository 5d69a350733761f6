// Turns what an agent's tool was asked and what it answered into text that a founder can read and audit. A room holds
// thousands of calls of which few are ever unfolded, so the long texts are made when they are looked at.
import type { JsonObject, MissionEvent } from '@quorvane/api-server'
import { listOf, numberOf, recordOf, textOf, wordsOf } from './loose.ts'

/** A tool row of a Build transcript: title line, short note, text to unfold. */
export interface ToolRow {
  tool: string
  meta: string | null
  readonly body: string | null
}

/** A tool call in an Initiative's stream, whole. */
export interface GraphTool {
  name: string
  readonly input: string | null
  readonly output: string | null
  status: string | null
}

type ToolEvent = Pick<MissionEvent, 'toolName' | 'title' | 'description' | 'metadata'>

const BODY_CAP = 8_000
const json = (value: unknown) => JSON.stringify(value, null, 2) ?? ''

export function resultText(result: unknown): string {
  if (result === null || result === undefined) return ''
  if (typeof result === 'string') return result
  if (Array.isArray(result))
    return result.map(block => textOf(recordOf(block).text) ?? json(block)).join('\n')
  const { value, output } = recordOf(result)
  return textOf(value) ?? textOf(output) ?? json(result)
}

export function capBody(text: string): string | null {
  const body = text.trim()
  const more = body.length - BODY_CAP
  return (more > 0 ? `${body.slice(0, BODY_CAP)}\n\n… truncated (${more} more characters)` : body) || null
}

export function shortPath(path: unknown, root: string | null): string {
  const text = textOf(path) ?? ''
  return root && text.startsWith(`${root}/`) ? text.slice(root.length + 1) : text
}

const underRule = (head: string, out: string) => `${head}\n\n── result ──\n${out}`

export function rawBody(args: JsonObject, out: string): string | null {
  const parts = []
  if (Object.keys(args).length > 0) parts.push(json(args))
  if (out) parts.push(`── result ──\n${out}`)
  return capBody(parts.join('\n\n'))
}

const COMMAND_SHOWN = 160
const marked = (mark: string, text: string) => text.split('\n').map(line => `${mark} ${line}`)

export function toolEntry(event: ToolEvent, root: string | null): ToolRow {
  const args = recordOf(event.metadata.args)
  const out = () => resultText(event.metadata.result)
  const meta = event.metadata.isError === true ? 'error' : null
  const path = shortPath(args.file_path, root)
  const command = wordsOf(args.command)

  switch (event.toolName) {
    case 'codex/shell': {
      if (textOf(args.command) === null) break
      const { exitCode, output } = recordOf(event.metadata.result)
      return {
        tool: `$ ${(command ?? '').slice(0, COMMAND_SHOWN)}`,
        meta: numberOf(exitCode) === null ? meta : `exit ${exitCode}`,
        get body() {
          return capBody(textOf(output) ?? out())
        },
      }
    }
    case 'codex/apply_patch': {
      const changes = listOf(args.changes).map(recordOf)
      const lines = changes.map(
        ({ kind, path }) => `${(textOf(kind) ?? 'update').padEnd(6)} ${shortPath(path, root)}`,
      )
      return {
        tool: `patch · ${changes.length} file(s)`,
        meta,
        get body() {
          return capBody(lines.join('\n')) ?? capBody(out())
        },
      }
    }
    case 'claude/Bash': {
      const description = wordsOf(args.description)
      return {
        tool: command ? `$ ${command.slice(0, COMMAND_SHOWN)}` : event.title,
        meta,
        get body() {
          return capBody(description ? `${description}\n\n${out()}` : out())
        },
      }
    }
    case 'claude/Edit': {
      const before = textOf(args.old_string) ?? ''
      const after = textOf(args.new_string) ?? ''
      const change = () => [...marked('-', before), ...marked('+', after)].join('\n')
      return {
        tool: `edit ${path}`,
        meta,
        get body() {
          return capBody(before || after ? change() : out())
        },
      }
    }
    case 'claude/Write':
      return {
        tool: `write ${path}`,
        meta,
        get body() {
          return capBody(wordsOf(args.content) ?? out())
        },
      }
    case 'claude/Read': {
      const offset = numberOf(args.offset)
      return {
        tool: `read ${path}`,
        meta: meta ?? (offset === null ? null : `from line ${offset}`),
        get body() {
          return capBody(out())
        },
      }
    }
    case 'claude/Grep':
    case 'claude/Glob':
      return {
        tool: `grep ${textOf(args.pattern) ?? event.title}`,
        meta,
        get body() {
          return capBody(out())
        },
      }
    case 'claude/Task': {
      const brief = textOf(args.prompt) ?? textOf(args.description)
      return {
        tool: `→ ${textOf(args.subagent_type) ?? 'agent'}`,
        meta,
        get body() {
          return capBody(brief ? underRule(brief, out()) : out())
        },
      }
    }
  }

  return {
    tool: event.title,
    meta,
    get body() {
      const raw = rawBody(args, out())
      const description = event.toolName?.startsWith('claude/') ? null : event.description
      return description ? capBody(raw ? `${description}\n\n${raw}` : description) : raw
    },
  }
}

function parsed(summary: string): unknown {
  try {
    return JSON.parse(summary)
  } catch {
    return summary
  }
}

export function graphTool({ toolName, metadata }: ToolEvent): GraphTool {
  // Older records hold the result once more as text, beside marks of their own.
  const wrapper = recordOf(metadata.result)
  const summary = textOf(wrapper.summary)
  const wrapped = summary !== null
  const result = wrapped ? parsed(summary) : metadata.result
  const exitCode = numberOf(recordOf(result).exitCode)
  const cut = wrapped && wrapper.truncated ? '\n\n… output truncated when captured' : ''
  return {
    name: toolName ?? 'Tool call',
    get input() {
      return metadata.args ? capBody(json(metadata.args)) : null
    },
    get output() {
      return capBody(resultText(result) + cut)
    },
    status:
      metadata.isError || (wrapped && wrapper.isError)
        ? 'error'
        : exitCode === null
          ? null
          : `exit ${exitCode}`,
  }
}
