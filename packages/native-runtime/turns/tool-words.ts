// A call of an agent's tool in a few words.

type Input = Record<string, unknown>
const record = (value: unknown): Input =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Input) : {}
const text = (value: unknown) => (typeof value === 'string' ? value : '')
const firstLine = (value: string) => value.trim().split('\n')[0]!.slice(0, 200)

export interface CallWords {
  kind: 'edit' | 'run'
  text: string
}

const EDITS = new Set(['Edit', 'MultiEdit', 'Write', 'NotebookEdit', 'apply_patch'])

/** `name` tells the tool's maker first, as in "claude/Bash". */
export function callWords(name: string, rawInput: unknown): CallWords {
  const input = record(rawInput)
  const [maker, ...rest] = name.split('/')
  const tool = rest.join('/')
  if (maker === 'quorvane') return { kind: 'run', text: `Quorvane: ${tool.replaceAll('_', ' ')}` }
  const file = text(input.file_path) || text(input.notebook_path) || text(input.path)
  if (EDITS.has(tool)) return { kind: 'edit', text: file || changedFiles(input) || tool }
  const command = Array.isArray(input.command) ? input.command.join(' ') : text(input.command)
  if (command) return { kind: 'run', text: firstLine(command) }
  const [question] = Array.isArray(input.questions) ? input.questions : []
  if (question) return { kind: 'run', text: firstLine(`asked: ${text(record(question).question)}`) }
  const subject =
    file || text(input.pattern) || text(input.query) || text(input.url) || text(input.description)
  return { kind: 'run', text: firstLine(subject ? `${tool} ${subject}` : tool) }
}

const changedFiles = ({ changes }: Input) =>
  Array.isArray(changes)
    ? changes
        .map(change => text(record(change).path))
        .filter(Boolean)
        .join(', ')
    : ''

/** A captured result as screens read it: blocks and records as they are, a plain text under `value`. */
export const captured = (output: unknown) => (typeof output === 'string' ? { value: output } : output)
