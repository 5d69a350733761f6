// A browser tab that stays open while Quorvane is updated, or stopped.
import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

/**
 * The build is copied because update() rewrites and renames files in place. Worked on directly,
 * dist/renderer would be left changed for the other tests that serve it.
 */
const renderer = mkdtempSync(path.join(tmpdir(), 'quorvane-renderer-'))
let sample: Sample
beforeAll(async () => {
  cpSync('dist/renderer', renderer, { recursive: true })
  sample = await startSample({ renderer })
})
afterAll(async () => {
  await sample?.close()
  rmSync(renderer, { recursive: true, force: true })
})

/** As a new build does it: every part has another name, and those of before are gone. */
function update() {
  const assets = path.join(renderer, 'assets')
  const names = readdirSync(assets).filter(name => /\.(js|css)$/.test(name))
  // The lookahead matches the empty spot before the last extension, so nothing is cut out:
  // 'main-ab.js' becomes 'main-ab2.js'.
  const newer = (name: string) => name.replace(/(?=\.\w+$)/, '2')
  // All old names form one pattern, their dots made literal, so one pass over a file moves each
  // reference to its new name and never renames a name twice.
  const known = new RegExp(names.map(name => name.replaceAll('.', '[.]')).join('|'), 'g')
  for (const file of [path.join(renderer, 'index.html'), ...names.map(name => path.join(assets, name))])
    writeFileSync(file, readFileSync(file, 'utf8').replace(known, newer))
  // Renaming comes last, since the loop above still reads and writes the files under their old
  // names.
  for (const name of names) renameSync(path.join(assets, name), path.join(assets, newer(name)))
}

test('opens the next screen after an update, and keeps what was typed', async () => {
  const { page } = await sample.open()
  await goTo(page, '/initiatives/new')
  // A locator looks its element up anew at each use, so this one also finds the field after the
  // screen was left and opened again.
  const words = page.getByRole('textbox', { name: 'Initiative objective' })
  await words.fill('Sell more tea')
  update()
  await goTo(page, '/sales')
  await heading(page, 'Sales Studio')
  await goTo(page, '/initiatives/new')
  await expect.poll(() => words.inputValue()).toBe('Sell more tea')
  await page.context().close()
})

test('sends no session to a program that takes the port of a stopped Quorvane', async () => {
  const { page } = await sample.open()
  // The port is read before the server closes, so that the other program can listen on the very
  // same one.
  const port = Number(new URL(sample.server.address).port)
  // The server is not started again, so a test that needs it has to stand above this one.
  await sample.server.server.close()
  const heard: string[] = []
  const other = createServer(({ headers, url }, response) => {
    heard.push(`${url} ${headers.cookie}`)
    response.end('null')
  })
  other.on('upgrade', ({ headers, url }, socket) => {
    heard.push(`${url} ${headers.cookie}`)
    socket.destroy()
  })
  await new Promise<void>(done => other.listen(port, '127.0.0.1', done))
  await goTo(page, '/sales')
  await page.getByRole('button', { name: 'Try again' }).first().waitFor()
  // Without a few requests heard first, the check below would pass on an empty list.
  await expect.poll(() => heard.length).toBeGreaterThan(3)
  // Neither the cookie nor the path below which the browser would send it.
  expect(heard.filter(request => /^\/at\/|session/.test(request))).toEqual([])
  // close() alone only stops new connections; those kept alive by the page have to be ended as
  // well.
  other.close().closeAllConnections()
})
