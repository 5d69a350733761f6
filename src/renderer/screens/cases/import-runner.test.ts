import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type ImportedPage, useCxImportRunner } from './import-runner.ts'

const SKIPPED: ImportedPage = { imported: 0, more: true, skipped: true }
const page = (imported: number, more = false): ImportedPage => ({ imported, more, skipped: false })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function run(importPage: () => Promise<ImportedPage>) {
  const hook = renderHook(({ scope }) => useCxImportRunner(scope, () => importPage), {
    initialProps: { scope: 'founder:harbour:desk' },
  })
  act(() => void hook.result.current.start())
  return hook
}
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

it.each<[string, number, object]>([
  ['goes on after 59 refusals', 59, { phase: 'completed', imported: 3 }],
  ['gives up after 60', 60, { phase: 'failed', error: expect.stringContaining('Your progress is saved') }],
])('waits for another import, and %s', async (_what, skips, progress) => {
  const pages = vi.fn(async () => (pages.mock.calls.length > skips ? page(3) : SKIPPED))
  const { result } = run(pages)
  await pass(59 * 2000)
  expect(result.current).toMatchObject(progress)
})

it('ends a wait at once when it is stopped, and asks for nothing more', async () => {
  const pages = vi.fn(async () => SKIPPED)
  const { result } = run(pages)
  await pass(0)
  expect(result.current.phase).toBe('waiting')
  act(() => result.current.stop())
  await pass(0)
  expect(result.current.phase).toBe('stopped')
  await pass(10_000)
  expect(pages).toHaveBeenCalledTimes(1)
})

it.each([
  [false, { phase: 'completed', imported: 2 }],
  [true, { phase: 'stopped', imported: 2 }],
])('counts the page that was under way when it was stopped (more: %s)', async (more, progress) => {
  const { result } = run(async () => {
    await new Promise(resolve => setTimeout(resolve, 100))
    return page(2, more)
  })
  act(() => result.current.stop())
  expect(result.current.phase).toBe('stopping')
  await pass(100)
  expect(result.current).toMatchObject(progress)
})

it('forgets a run of another workspace', async () => {
  const pages = vi.fn(async () => {
    await new Promise(resolve => setTimeout(resolve, 100))
    return page(1, true)
  })
  const { result, rerender } = run(pages)
  await pass(50)
  rerender({ scope: 'founder:other:desk' })
  expect(result.current).toMatchObject({ phase: 'idle', imported: 0 })
  await pass(1000)
  expect(result.current.phase).toBe('idle')
  expect(pages).toHaveBeenCalledTimes(1)
})
