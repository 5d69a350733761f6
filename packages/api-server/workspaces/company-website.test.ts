import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { describe, expect, it } from 'vitest'
import { isPublicAddress, publicAgent } from '../public-address.ts'
import { startService } from '../testing/outside-service.ts'
import { describePage, readCompanyWebsite } from './read-company-website.ts'

describe('describePage', () => {
  const url = new URL('https://www.tidewater.example/start')
  it.each([
    ['the site’s own name', '<meta property="og:site_name" content="Tide &amp; Water">', 'Tide & Water'],
    ['the title before its slogan', '<title>Tidewater | Book a berth</title>', 'Tidewater'],
    ['the domain', '<p>hello</p>', 'Tidewater'],
  ])('names the company by %s', (_by, html, name) => {
    expect(describePage(html, url).name).toBe(name)
  })

  it.each(['<link ', '<title', '<meta content="', '<!--', '&amp'])(
    'reads half a megabyte of %j in one pass',
    piece => {
      const started = performance.now()
      expect(describePage(piece.repeat(500_000 / piece.length), url).name).toBeTruthy()
      // By the square it would take half a minute.
      expect(performance.now() - started).toBeLessThan(5_000)
    },
  )

  it('puts the best icon first', () => {
    const html = `<link rel="icon" href=/small.png><link rel='apple-touch-icon' href='large.png'>`
    expect(describePage(html, url).icons.map(String)).toEqual([
      'https://www.tidewater.example/large.png',
      'https://www.tidewater.example/small.png',
      'https://www.tidewater.example/favicon.ico',
    ])
  })
})

it('finds the name and the icon of a company where its address leads', async () => {
  const service = await startService({
    refusal: () => ({}),
    answer: async ({ url }) =>
      url.endsWith('/start')
        ? new Response('<title>Tidewater | Book a berth</title><link rel="icon" href="/gone.png">')
        : url.endsWith('/favicon.ico')
          ? new Response('<svg></svg>')
          : new Response(
              null,
              url.endsWith('.png') ? { status: 404 } : { status: 302, headers: { location: '/start' } },
            ),
  })
  const { address: own } = service
  expect(await readCompanyWebsite(own, publicAgent({ own }))).toEqual({
    website: own,
    name: 'Tidewater',
    logo: `data:image/svg+xml;base64,${btoa('<svg></svg>')}`,
  })
  await service.close()
})

it('reads the name of a company whose page isn’t written in UTF-8', async () => {
  const page = Buffer.from(
    '<meta charset="windows-1252"><title>M\xfcller\x92s Caf\xe9 | Tea</title>',
    'latin1',
  )
  const service = await startService({ refusal: () => ({}), answer: async () => new Response(page) })
  const { name } = await readCompanyWebsite(service.address, publicAgent({ own: service.address }))
  expect(name).toBe('Müller’s Café')
  await service.close()
})

describe('a website lookup', () => {
  it.each([
    ['127.0.0.1', false],
    ['10.1.2.3', false],
    ['192.168.1.1', false],
    ['169.254.169.254', false],
    ['::1', false],
    ['::ffff:127.0.0.1', false],
    ['fd00::1', false],
    ['fec0::1', false],
    ['::7f00:1', false],
    ['64:ff9b:1::7f00:1', false],
    ['2002:7f00:1::', false],
    ['93.184.216.34', true],
    ['2606:2800:220:1::1', true],
  ])('may reach %s: %s', (address, allowed) => {
    expect(isPublicAddress(address)).toBe(allowed)
  })

  it.each([
    'http://localhost:3200',
    'http://127.1',
    'http://[::1]/',
    'file:///etc/passwd',
    'ftp://x.example',
  ])('refuses %s', website =>
    expect(readCompanyWebsite(website)).rejects.toThrow('This website could not be read.'),
  )

  it.each([
    ['by its address', '127.0.0.1'],
    ['by a name', 'localhost'],
  ])('never asks a program of this machine, reached %s', async (_, host) => {
    let asked = 0
    const program = createServer((_, response) => {
      asked++
      response.end('<title>Private</title>')
    })
    await new Promise<void>(done => program.listen(0, '127.0.0.1', done))
    const { port } = program.address() as AddressInfo
    await expect(readCompanyWebsite(`http://${host}:${port}`)).rejects.toThrow('could not be read')
    expect(asked).toBe(0)
    program.close()
  })
})
