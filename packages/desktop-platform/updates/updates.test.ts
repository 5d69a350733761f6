import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import http from 'node:http'
import type { AddressInfo } from 'node:net'
import os from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createUpdateClient } from './index.ts'

let folder: string
let feed: string
let latest: object
let archive: Buffer
const server = http.createServer((request, response) => {
  response.end(request.url?.endsWith('latest.json') ? JSON.stringify(latest) : archive)
})

beforeAll(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'updates-'))
  await mkdir(path.join(folder, 'quorvane-2/main'), { recursive: true })
  await writeFile(path.join(folder, 'quorvane-2/main/main.js'), 'new')
  execFileSync('tar', ['-czf', 'new.tar.gz', 'quorvane-2'], { cwd: folder })
  archive = await readFile(path.join(folder, 'new.tar.gz'))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  feed = `http://127.0.0.1:${(server.address() as AddressInfo).port}/feed`
})
afterAll(async () => {
  server.close()
  await rm(folder, { recursive: true, force: true })
})

const client = (version: string) =>
  createUpdateClient({
    installedFolder: path.join(folder, 'installed'),
    resources: folder,
    version,
    quit: () => {},
  })
const offer = (changes: object) => {
  const release = {
    file: 'new.tar.gz',
    sha256: createHash('sha256').update(archive).digest('hex'),
    size: archive.length,
    ...changes,
  }
  latest = { version: '1.10.0', archives: { [`${process.platform}-${process.arch}`]: release } }
}

it('offers only a newer release', async () => {
  offer({})
  expect(await client('1.9.3').check(feed)).toEqual({ available: true, version: '1.10.0' })
  expect(await client('1.10.0').check(feed)).toEqual({ available: false })
  expect(await client('2.0.0').check(feed)).toEqual({ available: false })
})

it('unpacks a proved archive and refuses any other', async () => {
  const updates = client('1.0.0')
  offer({ sha256: '0'.repeat(64) })
  await updates.check(feed)
  await expect(updates.download()).rejects.toThrow('does not match its checksum')
  expect(() => updates.quitAndInstall()).toThrow('There is no downloaded update.')

  offer({ size: archive.length - 1 })
  await updates.check(feed)
  await expect(updates.download()).rejects.toThrow('larger than announced')

  offer({})
  await updates.check(feed)
  await updates.download()
  expect(await readFile(path.join(folder, 'installed.update/next/main/main.js'), 'utf8')).toBe('new')
})

it('installs no archive that lacks the application, and nothing that an earlier download left', async () => {
  const whole = archive
  const updates = client('1.0.0')
  offer({})
  await updates.check(feed)
  await updates.download()
  await mkdir(path.join(folder, 'half/preload'), { recursive: true })
  execFileSync('tar', ['-czf', 'half.tar.gz', 'half'], { cwd: folder })
  archive = await readFile(path.join(folder, 'half.tar.gz'))
  offer({})
  await updates.check(feed)
  await expect(updates.download()).rejects.toThrow('is incomplete')
  expect(() => updates.quitAndInstall()).toThrow('There is no downloaded update.')
  archive = whole
})
