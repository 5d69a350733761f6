// A line of a slash and a name is a command: four are Quorvane's own, the others belong to the agent's tool.
import type { EffortLevel, SessionCommand } from '@quorvane/api-server'

export interface CommandList {
  items: readonly SessionCommand[]
  /** Why the list is short or missing. */
  unavailable: string | null
}

/** What a typed command runs against: one conversation, as its room knows it. */
export interface CommandHost {
  load(): Promise<CommandList>
  /** Runs the whole line as a turn on the conversation's own engine. */
  run(text: string): Promise<unknown>
  clear(): Promise<unknown>
  compact(): Promise<unknown>
  setModel(model: string): Promise<unknown>
  /** Null leaves the choice to the host. */
  setEffort(effort: EffortLevel | null): Promise<unknown>
  effortLevels: readonly EffortLevel[]
}

/** Null for prose; a path is prose too, since another slash follows its first name. */
export function parseCommand(text: string): { name: string; args: string } | null {
  const line = text.trim()
  const name = /^\/([^\s/]+)(?=\s|$)/.exec(line)?.[1]
  return name ? { name, args: line.slice(name.length + 1).trim() } : null
}

/** What the draft asks the menu for, while it is nothing but a slash and the start of a name. */
export const commandQuery = (draft: string): string | null =>
  /^\/[^\s/]*$/.test(draft) ? draft.slice(1).toLowerCase() : null

export function filterCommands(commands: readonly SessionCommand[], query: string): SessionCommand[] {
  const place = ({ name }: SessionCommand) => name.toLowerCase().indexOf(query)
  return [...commands.filter(one => place(one) === 0), ...commands.filter(one => place(one) > 0)]
}

export function findCommand(commands: readonly SessionCommand[], text: string) {
  const typed = parseCommand(text)
  const command = typed && commands.find(({ name }) => name === typed.name)
  return command ? { command, args: typed.args } : null
}

/** Null is automatic; undefined is no effort that this model offers. */
export function effortChoice(args: string, levels: readonly EffortLevel[]): EffortLevel | null | undefined {
  const asked = args.toLowerCase()
  return asked === 'auto' || asked === 'automatic' ? null : levels.find(level => level === asked)
}

/** A device may take long to list its commands; whoever gives up doesn't wait for it. */
async function unlessAborted<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  if (!signal) return work
  const aborted = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
  const result = await Promise.race([work, aborted])
  signal.throwIfAborted()
  return result
}

/**
 * Runs a line that is a command, unless `signal` ends it first. False when it is prose; a refusal is thrown as the
 * sentence to show.
 */
export async function runTypedCommand(
  text: string,
  host: CommandHost,
  hasAttachments = false,
  signal?: AbortSignal,
): Promise<boolean> {
  const typed = parseCommand(text)
  if (!typed) return false
  const { items, unavailable } = await unlessAborted(host.load(), signal)
  const found = findCommand(items, text)
  if (!found) throw new Error(unavailable || `This session has no /${typed.name} command.`)
  if (hasAttachments) throw new Error('A command takes no attachments. Remove them to run it.')
  if (found.command.source === 'quorvane') await runOwn(typed.name, typed.args, host)
  else await host.run(text)
  return true
}

async function runOwn(name: string, args: string, host: CommandHost): Promise<unknown> {
  switch (name) {
    case 'clear':
      return host.clear()
    case 'compact':
      return host.compact()
    case 'model':
      if (!args) throw new Error('Add a model after /model.')
      return host.setModel(args)
    case 'effort': {
      const effort = effortChoice(args, host.effortLevels)
      if (effort === undefined)
        throw new Error(`Effort is one of: ${['auto', ...host.effortLevels].join(', ')}.`)
      return host.setEffort(effort)
    }
    default:
      throw new Error(`Quorvane cannot apply /${name} here.`)
  }
}
