import { expect, it, vi } from 'vitest'
import { safeFileName } from '../../../lib/save-file.ts'
import { loadVideoMedia } from './media-files.ts'

it('reads a clip with its plain type, and none that is missing or says that it is too large', async () => {
  const answer = vi.fn()
  vi.stubGlobal('fetch', answer)
  answer.mockResolvedValueOnce(
    new Response('film', { headers: { 'content-type': 'video/webm; codecs=vp8' } }),
  )
  expect(await loadVideoMedia('m')).toMatchObject({ type: 'video/webm', size: 4 })
  answer.mockResolvedValueOnce(new Response('gone', { status: 404 }))
  await expect(loadVideoMedia('m')).rejects.toThrow('A clip could not be loaded.')
  answer.mockResolvedValueOnce(new Response('film', { headers: { 'content-length': '157286401' } }))
  await expect(loadVideoMedia('m')).rejects.toThrow('A clip exceeds the 150 MB export limit.')
})

it('names files so that every system takes them', () => {
  expect(safeFileName('a\\b/c:d*e?f"g<h>i|j.mp4')).toBe('a-b-c-d-e-f-g-h-i-j.mp4')
})
