/*
 * Calls the studio channels of a freshly started application as a signed-in account, then checks
 * their answers, their refusals and what the first window was pushed. `application` is replaced
 * before each test and the helpers read it when called, so no state passes from one test to the
 * next. The watch test works on real files below the application's data folder, so it writes and
 * looks again until an event arrives.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { StudioSnapshot } from '@shared/studio/generation.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { ADA, BEN } from '../testing/fake-api.ts'
import { startApplication } from '../testing/start-application.ts'

let application: Awaited<ReturnType<typeof startApplication>>
const invoke = (name: string, ...args: unknown[]) => application.invoke(`studio:${name}`, ...args)
const snapshot = (slug = 'northwind') => invoke('snapshot', slug) as Promise<StudioSnapshot>
const told = () => application.windows[0]!.pushed.map(({ payload }) => payload)

beforeEach(async () => {
  application = await startApplication()
  await application.signIn(ADA)
})

/**
 * Searches the account folders for the first path that ends with the project id. The match is
 * relative to `root`, so it is joined to it again.
 */
function treeOf(projectId: string) {
  const root = path.join(application.userData, 'accounts')
  const folder = readdirSync(root, { recursive: true }).find(name => String(name).endsWith(projectId))
  return path.join(root, String(folder), 'workspace')
}

test('the window follows the files of one project at a time', async () => {
  const { id } = (await snapshot()).projects[0]!
  const { id: other } = (await invoke('createProject', 'Other', 'northwind')) as { id: string }
  // Random text gives each round of writing new content.
  const write = (project: string) => writeFileSync(path.join(treeOf(project), 'a.css'), String(Math.random()))
  const live = (projectId: string) => ({ type: 'workspace-live', projectId, paths: ['a.css'] })

  await invoke('watchProject', id)
  await invoke('watchProject', id)
  await vi.waitFor(
    () => {
      // Written again in each round, since a write before the watch is ready counts as an initial
      // file and is not told. The rounds are 300 ms apart, longer than the watch's quiet time of
      // 150 ms, so one round's report can go out before the next write restarts the timer.
      write(id)
      expect(told()).toContainEqual(live(id))
    },
    { interval: 300, timeout: 15_000 },
  )
  await invoke('watchProject', other)
  // Closing a project that is no longer followed must leave the watch of `other` standing.
  await invoke('unwatchProject', id)
  // Emptied in place, as this array is the window's own record. What was told about `id` before
  // the switch would otherwise fail the last check.
  application.windows[0]!.pushed.length = 0
  await vi.waitFor(
    () => {
      write(id)
      write(other)
      expect(told()).toContainEqual(live(other))
    },
    { interval: 300, timeout: 15_000 },
  )
  expect(told()).not.toContainEqual(live(id))
  await invoke('unwatchProject', other)
})

test('settings are kept for the workspace that was opened last', async () => {
  await snapshot('southwind')
  await invoke('setSetting', { effort: 'max' })
  // None of these is a plain record, so each call resolves without an error and changes nothing.
  for (const nothing of [undefined, 'text', ['a']]) await invoke('setSetting', nothing)
  expect((await snapshot('southwind')).settings).toEqual({ effort: 'max' })
  expect((await snapshot()).settings).toEqual({})
})

test.each([
  ['no words', { instruction: undefined }],
  ['a book', { instruction: 'x'.repeat(100_001) }],
  ['no request', null],
])('a turn with %s is refused', async (_, change) => {
  const { id } = (await snapshot()).projects[0]!
  // `null` stays the whole request, while an object is spread last and so replaces or adds the
  // instruction.
  const request = change && { requestId: 'a', projectId: id, ...change }
  await expect(invoke('generate', request)).rejects.toThrow('Invalid Studio request.')
  // The refusal comes before a turn starts: the conversation is still empty and there is nothing
  // to cancel.
  expect(await invoke('conversation', id)).toEqual([])
  expect(await invoke('cancelGeneration', 'a')).toBe(false)
})

test('what names no place of the studio is refused as that', async () => {
  for (const name of ['snapshot', 'importDesign', 'openHandoff', 'rereadImportedTheme'])
    await expect(invoke(name, 'North Wind')).rejects.toThrow(/^Invalid workspace slug$/)
  for (const name of ['watchProject', 'unwatchProject'])
    await expect(invoke(name, '../set-a')).rejects.toThrow(/^Invalid project id$/)
})

test('another account reaches none of it', async () => {
  const { id } = (await snapshot()).projects[0]!
  await application.signIn(BEN)
  for (const call of [
    invoke('conversation', id),
    invoke('watchProject', id),
    invoke('generate', { requestId: 'a', projectId: id, instruction: 'Go' }),
  ])
    await expect(call).rejects.toThrow('Project is unavailable to the signed-in account.')
})
