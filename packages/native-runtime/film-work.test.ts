import type { VideoDocument } from '@quorvane/operating-contracts'
import { expect, it, vi } from 'vitest'
import { renderCut } from './film-work.ts'
import type { FilmStudio } from './runtime.ts'
import type { WorkContext } from './work-context.ts'

it('renders a cut although the server ends while its takes are read', async () => {
  let isDown = true
  const send = async (url: string) => {
    if (url.endsWith('/upload')) return Response.json({ key: 'film' })
    if (!isDown) return new Response('take', { headers: { 'content-type': 'video/mp4' } })
    isDown = false
    const breaks = new ReadableStream({ start: stream => stream.error(new TypeError('terminated')) })
    return new Response(breaks)
  }
  const films: Partial<FilmStudio> = {
    async render(_document, { read }) {
      const { body, type } = await read('take')
      return new Blob([await new Response(body).text()], { type })
    },
  }
  const deliver = vi.fn(async () => {})
  const context = {
    options: { films },
    client: { deliverRunnerCut: { mutate: deliver } },
    access: { apiUrl: 'http://api', credential: 'token', fetch: send },
    signal: new AbortController().signal,
  } as unknown as WorkContext
  const offer = { executionId: 'cut', workspaceSlug: 'harbour' } as Parameters<typeof renderCut>[1]
  expect(await renderCut({} as VideoDocument, offer, context)).toEqual({ kind: 'completed' })
  expect(deliver).toHaveBeenCalledWith({ executionId: 'cut', storageKey: 'film' })
})
