import type { Offscreen, OffscreenPage } from '@quorvane/desktop-platform'
import { expect, test } from 'vitest'
import { offscreenPreviewSurfaces } from './preview-surfaces.ts'

test('a large batch is rendered eight at a time; who waits can be cancelled', async () => {
  let opened = 0
  const silent = () => () => {}
  const page = {
    onConsole: silent,
    onRequestFailed: silent,
    close: async () => {},
  } as unknown as OffscreenPage
  const offscreen: Offscreen = {
    async open() {
      if (++opened === 3) throw new Error('No browser.')
      return page
    },
  }
  const surfaces = offscreenPreviewSurfaces(offscreen)
  const open = (signal?: AbortSignal) =>
    surfaces.open({
      document: '<p>',
      viewport: { width: 300, height: 200 },
      scale: 1,
      workspaceRoot: null,
      onConsole() {},
      onBlockedRequest() {},
      ...(signal && { signal }),
    })
  const batch = await Promise.allSettled(Array.from({ length: 9 }, () => open()))
  expect(batch.filter(({ status }) => status === 'rejected')).toHaveLength(1)

  const cancel = new AbortController()
  const cancelled = open(cancel.signal)
  const waiting = open()
  cancel.abort(new Error('Stopped.'))
  await expect(cancelled).rejects.toThrow('Stopped.')
  expect(opened).toBe(9)
  const [first] = batch
  if (first?.status === 'fulfilled') await first.value.close()
  await waiting
  expect(opened).toBe(10)
})
