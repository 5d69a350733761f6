import { expect, it } from 'vitest'
import { ClosingEventSource } from './closing-event-source.ts'

it('hands over nothing after it was closed, not even what has already arrived', async () => {
  const heard: string[] = []
  const source = new ClosingEventSource('http://127.0.0.1/', {
    fetch: async () =>
      new Response('data: first\n\ndata: second\n\n', { headers: { 'content-type': 'text/event-stream' } }),
  })
  await new Promise<void>(done => {
    source.addEventListener('message', ({ data }) => {
      heard.push(data)
      source.close()
      setTimeout(done)
    })
  })
  expect(heard).toEqual(['first'])
})
