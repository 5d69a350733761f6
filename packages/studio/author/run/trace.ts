// What an author run did, one JSON object a line, for whoever looks into a turn that went wrong.
import { randomUUID } from 'node:crypto'
import { appendFile } from 'node:fs/promises'
import path from 'node:path'
import { isRecord } from '@shared/studio/record.ts'
import { isSecretName, nativeError } from './failure-text.ts'

const DEEPEST = 5
const MOST_ENTRIES = 30
const MOST_FIELDS = 50

export function traceValue(value: unknown, serverToken?: string, depth = 0): unknown {
  if (depth > DEEPEST) return '[truncated]'
  const inner = (entry: unknown) => traceValue(entry, serverToken, depth + 1)
  if (typeof value === 'string')
    return nativeError(serverToken ? value.replaceAll(serverToken, '[redacted]') : value, '')
  if (typeof value === 'number' || typeof value === 'boolean' || value === null) return value
  if (Array.isArray(value)) return value.slice(0, MOST_ENTRIES).map(inner)
  if (isRecord(value))
    return Object.fromEntries(
      Object.entries(value)
        .slice(0, MOST_FIELDS)
        .map(([name, entry]) => [name, isSecretName(name) ? '[redacted]' : inner(entry)]),
    )
  return String(value)
}

const SOURCE_FIELDS = { content: 'contentBytes', old_string: 'oldStringBytes', new_string: 'newStringBytes' }

/** The arguments of a tool call; of written sources only their sizes. */
export function traceToolArguments(tool: string, args: unknown): unknown {
  if (!isRecord(args) || (tool !== 'Write' && tool !== 'Edit')) return args
  const kept = { ...args }
  for (const [field, bytes] of Object.entries(SOURCE_FIELDS)) {
    if (typeof args[field] === 'string') kept[bytes] = Buffer.byteLength(args[field])
    delete kept[field]
  }
  return kept
}

export interface Trace {
  /** Never written down from now on. */
  hide(serverToken: string): void
  write(event: string, fields: Record<string, unknown>): Promise<void>
}

export function openTrace(folder: string, startedAt: Date): Trace {
  const file = path.join(folder, `run-${startedAt.toISOString().replace(/[:.]/g, '-')}-${randomUUID()}.jsonl`)
  let token: string | undefined
  return {
    hide(serverToken) {
      token = serverToken
    },
    write(event, fields) {
      const line = { at: new Date().toISOString(), event, ...(traceValue(fields, token) as object) }
      return appendFile(file, `${JSON.stringify(line)}\n`, { mode: 0o600 })
    },
  }
}
