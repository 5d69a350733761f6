import type { SessionCommand } from '@quorvane/api-server'
import { expect, it, vi } from 'vitest'
import { modelNamed } from './command-host.ts'
import {
  type CommandHost,
  commandQuery,
  filterCommands,
  parseCommand,
  runTypedCommand,
} from './session-commands.ts'

const command = (name: string, source = 'quorvane'): SessionCommand => ({
  name,
  source,
  description: '',
  argumentHint: null,
})
const LISTED = [
  ...['clear', 'compact', 'model', 'effort', 'rename'].map(name => command(name)),
  command('review', 'claude'),
]

function host(unavailable: string | null = null) {
  const done = vi.fn()
  const told =
    (name: string) =>
    async (...given: unknown[]) =>
      done(name, ...given)
  const made: CommandHost = {
    load: async () => ({ items: unavailable ? [] : LISTED, unavailable }),
    run: told('run'),
    clear: told('clear'),
    compact: told('compact'),
    setModel: told('model'),
    setEffort: told('effort'),
    effortLevels: ['low', 'high', 'max'],
  }
  return { made, done }
}

it.each([
  ['/review  the last change ', ['run', '/review  the last change ']],
  ['/clear', ['clear']],
  ['/compact now', ['compact']],
  ['/model Any id ', ['model', 'Any id']],
  ['/effort HIGH', ['effort', 'high']],
  ['/effort Automatic', ['effort', null]],
  ['/effort auto', ['effort', null]],
])('carries %j out', async (text, expected) => {
  const { made, done } = host()
  expect(await runTypedCommand(text, made)).toBe(true)
  expect(done.mock.calls).toEqual([expected])
})

it.each([
  ['/CLEAR', 'This session has no /CLEAR command.'],
  ['/tmp', 'This session has no /tmp command.'],
  ['/model   ', 'Add a model after /model.'],
  ['/effort turbo', 'Effort is one of: auto, low, high, max.'],
  ['/effort', 'Effort is one of: auto, low, high, max.'],
  ['/rename x', 'Quorvane cannot apply /rename here.'],
])('refuses %j and runs nothing', async (text, sentence) => {
  const { made, done } = host()
  await expect(runTypedCommand(text, made)).rejects.toThrow(sentence)
  expect(done).not.toHaveBeenCalled()
})

it('takes no files along, and says why a list is missing', async () => {
  const { made, done } = host()
  await expect(runTypedCommand('/review', made, true)).rejects.toThrow('A command takes no attachments.')
  await expect(runTypedCommand('/review', host('Open Quorvane on your Mac.').made)).rejects.toThrow(
    'Open Quorvane on your Mac.',
  )
  expect(done).not.toHaveBeenCalled()
})

it.each(['/Users/me/notes.md', 'look at /clear', '/', '/ clear', '', '//'])(
  'reads %j as prose',
  async text => {
    expect(parseCommand(text)).toBeNull()
    expect(await runTypedCommand(text, host().made)).toBe(false)
  },
)

it.each([
  ['/', ''],
  ['/CL', 'cl'],
  [' /cl', null],
  ['/clear ', null],
  ['/a/b', null],
  ['/clear\n', null],
])('%j asks the menu for %j', (draft, query) => expect(commandQuery(draft)).toBe(query))

it('lists names that begin so before names that hold it', () => {
  const names = (query: string) => filterCommands(LISTED, query).map(({ name }) => name)
  expect(names('re')).toEqual(['rename', 'review'])
  expect(names('e')).toEqual(['effort', 'clear', 'model', 'rename', 'review'])
  expect(names('')).toHaveLength(LISTED.length)
})

it.each([
  ['haiku', 'claude-haiku-5-5'],
  ['Haiku 5.5', 'claude-haiku-5-5'],
  ['claude-opus-5-5', 'claude-opus-5-5'],
  ['claude-not-listed-9', 'claude-not-listed-9'],
])('knows the model %j by the name that founders see', (asked, id) =>
  expect(modelNamed('claude', asked)).toBe(id),
)

it.each(['5.5', 'gemma', 'opus 9'])('lists the models instead of guessing at %j', asked =>
  expect(() => modelNamed('claude', asked)).toThrow(
    'Model is one of: Fable 5.2, Opus 5.5, Sonnet 5.5, Haiku 5.5.',
  ),
)
