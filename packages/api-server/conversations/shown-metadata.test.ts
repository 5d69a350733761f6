import { expect, it } from 'vitest'
import { shownMetadata } from './shown-metadata.ts'

const long = (length: number) => 'x'.repeat(length)
const size = (value: unknown) => JSON.stringify(value).length

it.each([
  ['a short call', { args: { command: 'ls' }, result: { output: 'a', exitCode: 0 }, isError: false }],
  ['a result that a screen shows whole', { args: {}, result: long(7900) }],
])('keeps %s as it came', (_what, metadata) => expect(shownMetadata(metadata)).toBe(metadata))

it('cuts long texts where they stand, and says how much is missing', () => {
  const cut = shownMetadata({
    args: { command: 'cat log' },
    result: { output: long(100_000), exitCode: 2 },
    isError: true,
  })
  expect(cut).toMatchObject({ args: { command: 'cat log' }, result: { exitCode: 2 }, isError: true })
  const { output } = cut.result as { output: string }
  expect(output).toBe(`${long(7500)}\n\n… truncated (92500 more characters)`)
})

it('keeps every path of a large patch, and the beginning of an endless list', () => {
  const changes = Array.from({ length: 60 }, (_, index) => ({
    path: `/code/${index}.ts`,
    diff: long(20_000),
  }))
  const patch = shownMetadata({ args: { changes }, result: 'Done' })
  expect(patch.result).toBe('Done')
  const paths = (patch.args as { changes: { path: string }[] }).changes.map(change => change.path)
  expect(paths).toEqual(changes.map(change => change.path))
  expect(size(patch)).toBeLessThan(25_000)
  const endless = shownMetadata({ args: {}, result: Array.from({ length: 50_000 }, (_, index) => index) })
  expect(size(endless)).toBeLessThan(25_000)
})
