import { expect, test } from 'vitest'
import { isTranslated, translateAddresses } from './addresses.ts'

const addresses = translateAddresses(['quorvane-studio', 'quorvane-app'])

test.each([
  ['quorvane-app://app/api/media/a1?x=1', 'https://app.quorvane-app.localhost/api/media/a1?x=1'],
  [
    '<base href="quorvane-studio://set-1-b/screens/">',
    '<base href="https://set-1-b.quorvane-studio.localhost/screens/">',
  ],
  ['"origin": "quorvane-app://app"', '"origin": "https://app.quorvane-app.localhost"'],
  ['no address: quorvane-app, https://example.com, ä€', 'no address: quorvane-app, https://example.com, ä€'],
])('%s reads %s in a page, and back', (outside, inside) => {
  expect(addresses.toPage(outside)).toBe(inside)
  expect(addresses.fromPage(inside)).toBe(outside)
})

test('a name that only begins like ours is left alone', () => {
  const foreign = 'https://app.quorvane-app.localhost.example.com/'
  expect(addresses.fromPage(foreign)).toBe(foreign)
})

test('a policy may name a whole scheme', () => {
  expect(addresses.policyToPage("frame-src 'self' quorvane-studio:; img-src quorvane-studio://set-1")).toBe(
    "frame-src 'self' https://*.quorvane-studio.localhost; img-src https://set-1.quorvane-studio.localhost",
  )
})

test('an address inside a query is translated too', () => {
  expect(
    addresses.addressFromPage(
      'https://app.quorvane-app.localhost/api/trpc/x?input=%22https%3A%2F%2Fset-1.quorvane-studio.localhost%2Fa%22',
    ),
  ).toBe('quorvane-app://app/api/trpc/x?input=%22quorvane-studio%3A%2F%2Fset-1%2Fa%22')
})

test.each([
  ['to the page', () => addresses.streamToPage(), addresses.toPage],
  ['from the page', () => addresses.streamFromPage(), addresses.fromPage],
])('a stream %s comes out the same wherever it was cut', (_, start, whole) => {
  const text = `é quorvane-app://app/a, quorvane-studio://set-1; https://app.quorvane-app.localhost/b https://x.example q http`
  const bytes = Buffer.from(text)
  for (let cut = 0; cut <= bytes.length; cut++) {
    for (const size of [1, 7, bytes.length]) {
      const stream = start()
      const out = [stream.push(bytes.subarray(0, cut))]
      for (let at = cut; at < bytes.length; at += size) out.push(stream.push(bytes.subarray(at, at + size)))
      expect(Buffer.concat([...out, stream.end()]).toString()).toBe(whole(text))
    }
  }
})

test('an event is passed on as soon as it is whole', () => {
  const stream = addresses.streamToPage()
  const event = 'data: {"url":"quorvane-app://app/x"}\n\n'
  expect(Buffer.from(stream.push(Buffer.from(event))).toString()).toBe(addresses.toPage(event))
})

test.each([
  ['application/json', true],
  ['text/html; charset=utf-8', true],
  ['text/event-stream', true],
  ['text/plain', false],
  ['application/octet-stream', false],
  ['multipart/form-data; boundary=x', false],
  [null, false],
])('%s is translated: %s', (type, translated) => {
  expect(isTranslated(type)).toBe(translated)
})
