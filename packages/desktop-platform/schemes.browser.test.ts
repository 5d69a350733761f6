import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DesktopWindow, SchemeRequest } from './platform.ts'
import { html, openTestApplication, type TestApplication } from './testing.ts'

const MB = 1024 * 1024
const APP = 'quorvane-app://app'

let application: TestApplication
let window: DesktopWindow
let answer: (request: SchemeRequest) => Promise<Response> | Response

beforeAll(async () => {
  application = await openTestApplication({
    app: request => (request.url === `${APP}/index.html` ? html('<p>ready') : answer(request)),
    studio: request => (request.url.endsWith('/frame.html') ? html('<p>frame') : answer(request)),
  })
  window = application.window()
  await window.load(`${APP}/index.html`)
})
afterAll(() => application.close())

const inPage = <T>(source: string) => window.runScript<T>(`(async () => { ${source} })()`)

/** An endless body that counts what was taken from it. */
function endless() {
  const taken = { pieces: 0, cancelled: false }
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      taken.pieces++
      controller.enqueue(new Uint8Array(MB))
    },
    cancel() {
      taken.cancelled = true
    },
  })
  return { taken, body }
}

test('an answer flows no faster than the page reads, and ends when the page gives up', async () => {
  const { taken, body } = endless()
  let signal: AbortSignal | undefined
  answer = request => {
    signal = request.signal
    return new Response(body, { headers: { 'cache-control': 'no-store' } })
  }
  await inPage(`
    window.reader = (await fetch('/film')).body.getReader()
    for (let read = 0; read < ${3 * MB}; ) read += (await reader.read()).value.length`)
  // The browser reads some megabytes ahead, then waits.
  let before = 0
  const grown = async () => {
    before = taken.pieces
    await new Promise(done => setTimeout(done, 300))
    return taken.pieces - before
  }
  await expect.poll(grown).toBe(0)
  expect(taken.pieces).toBeLessThan(40)
  await inPage(`reader.cancel()`)
  await expect.poll(() => [taken.cancelled, signal?.aborted]).toEqual([true, true])
})

test('an upload arrives whole, and one that the page gives up fails for its reader', async () => {
  answer = async ({ body }) => {
    let size = 0
    let sum = 0
    for await (const piece of body as unknown as AsyncIterable<Uint8Array>) {
      size += piece.length
      sum += piece[0]!
    }
    return Response.json({ size, sum: sum > 0 })
  }
  const upload = `new Blob(Array(30).fill(new Uint8Array(${MB}).fill(1)))`
  expect(await inPage(`return (await fetch('/up', { method: 'POST', body: ${upload} })).json()`)).toEqual({
    size: 30 * MB,
    sum: true,
  })

  let outcome = 'reading'
  answer = async ({ body }) => {
    const reader = body!.getReader()
    await reader.read()
    inPage('stop.abort()').catch(() => {})
    while (!(await reader.read()).done);
    return new Response()
  }
  const handler = answer
  answer = async request => {
    try {
      return await handler(request)
    } catch (error) {
      outcome = (error as Error).message
      throw error
    }
  }
  await inPage(`
    window.stop = new AbortController()
    fetch('/up', { method: 'POST', body: ${upload}, signal: stop.signal }).catch(() => {})`)
  await expect.poll(() => outcome).toBe('The page gave up the request.')
})

test('an upload refused before it was read is answered, and the window goes on', async () => {
  answer = () => new Response('Blocked', { status: 403 })
  const body = `new Blob(Array(60).fill(new Uint8Array(${MB})))`
  expect(await inPage(`return (await fetch('/up', { method: 'POST', body: ${body} })).status`)).toBe(403)
  expect(await inPage(`return (await fetch('/small')).text()`)).toBe('Blocked')
})

test('a failing body fails in the page, and a failing handler answers 500', async () => {
  answer = () =>
    new Response(
      new ReadableStream({
        pull(controller) {
          controller.enqueue(new Uint8Array(10))
          controller.error(new Error('Session changed.'))
        },
      }),
    )
  expect(await inPage(`return fetch('/a').then(r => r.text()).catch(error => error.name)`)).toBe('TypeError')
  const { error } = console
  console.error = () => {}
  answer = () => Promise.reject(new Error('broken'))
  expect(await inPage(`return (await fetch('/a')).status`)).toBe(500)
  console.error = error
})

test('forty open event streams leave room for calls', async () => {
  answer = ({ url }) =>
    url.endsWith('/events')
      ? new Response(
          new ReadableStream({ start: it => it.enqueue(new TextEncoder().encode('data: 1\n\n')) }),
          { headers: { 'content-type': 'text/event-stream' } },
        )
      : Response.json('answered')
  expect(
    await inPage(`
      const streams = Array.from({ length: 40 }, () => new EventSource('/events'))
      await Promise.all(streams.map(stream => new Promise(done => { stream.onmessage = done })))
      const answer = await (await fetch('/call')).json()
      for (const stream of streams) stream.close()
      return answer`),
  ).toBe('answered')
})

test('the page uses the addresses that records hold, and gives them back unchanged', async () => {
  const seen: unknown[] = []
  answer = async request => {
    if (request.url.endsWith('.svg')) {
      const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="9"/>'
      return new Response(picture, { headers: { 'content-type': 'image/svg+xml' } })
    }
    if (request.method === 'POST') seen.push(JSON.parse(await new Response(request.body).text()))
    return Response.json({ picture: `${APP}/logo.svg`, asset: 'quorvane-studio://set-1/a.svg' })
  }
  expect(
    await inPage(`
      const record = await (await fetch('/record')).json()
      const widths = await Promise.all(Object.values(record).map(async src => {
        const image = Object.assign(new Image(), { src })
        await image.decode()
        return image.naturalWidth
      }))
      await fetch('/save', { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(record) })
      return widths`),
  ).toEqual([7, 7])
  expect(seen).toEqual([{ picture: `${APP}/logo.svg`, asset: 'quorvane-studio://set-1/a.svg' }])
})

test("a founder's file keeps every byte", async () => {
  const text = `see ${APP}/a and https://app.quorvane-app.localhost/b`
  let stored = ''
  answer = async ({ method, body }) => {
    if (method === 'POST') stored = await new Response(body).text()
    return new Response(text, { headers: { 'content-type': 'text/plain' } })
  }
  await inPage(`
    const bytes = await (await fetch('/notes.txt')).arrayBuffer()
    await fetch('/notes.txt', { method: 'POST', headers: { 'content-type': 'application/octet-stream' }, body: bytes })`)
  expect(stored).toBe(text)
})

test('the initiator is who really asked', async () => {
  const asked: Record<string, string | null> = {}
  answer = ({ url, initiator }) => {
    asked[url.split('/').at(-1)!] = initiator
    return html('', { 'access-control-allow-origin': '*' })
  }
  await application.platform.schemes.handle('quorvane-studio', async () =>
    html(`<script>fetch('${APP}/from-frame'); new Image().src = '${APP}/picture'</script>`),
  )
  await inPage(`
    await fetch('/own')
    for (const sandbox of [null, 'allow-scripts']) {
      const frame = document.createElement('iframe')
      if (sandbox) frame.sandbox = sandbox
      frame.src = 'quorvane-studio://set-1/' + (sandbox ?? 'plain')
      document.body.append(frame)
      await new Promise(done => { frame.onload = done })
      if (!sandbox) await new Promise(done => setTimeout(done, 500))
    }`)
  await expect.poll(() => asked.own).toBe(APP)
  await expect.poll(() => asked['from-frame']).toBe('null')
  expect(asked.picture).toBe('null')
})

test('the page reaches nothing else', async () => {
  const outside = ['https://example.com/', 'http://127.0.0.1:1/', 'https://x.localhost/']
  for (const url of outside) {
    expect(
      await inPage(`return fetch('${url}', { mode: 'no-cors' }).then(() => 'reached', () => 'refused')`),
    ).toBe('refused')
  }
})
