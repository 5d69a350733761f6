/*
 * Checks where account data and model keys lie on disk, and how data kept under several loopback
 * ports is joined under one origin. One test runs the whole application over a shared data folder,
 * first without and then with a server key; the others build folders by hand and call bringHome
 * directly.
 */
import { mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { StudioSnapshot } from '@shared/studio/generation.ts'
import { expect, test } from 'vitest'
import { ADA } from '../testing/fake-api.ts'
import { startApplication, temporaryFolder } from '../testing/start-application.ts'
import { accountFolder, bringHome, keptFor, modelKeyFile } from './kept-for.ts'

/**
 * For an own server the address passed in is ignored: the origin is the fixed development one, and
 * ports 1 to 65535 count as earlier addresses.
 */
const own = keptFor('http://127.0.0.1:3300', true)
const allFiles = (folder: string) => readdirSync(folder, { recursive: true }).map(String)

test('what is kept has its lasting places', () => {
  // The folder name is the first 24 hex digits of the origin's SHA-256. It is spelled out because
  // a changed hash or length would leave existing data unfound.
  expect(accountFolder('/data', 'https://api.example', 'ada')).toBe(
    '/data/accounts/e91cdb47052c095bd090354d/ada',
  )
  // Here the hash covers the JSON of origin and account together and is used in full, 64 digits.
  expect(modelKeyFile('/data', 'https://api.example', 'ada')).toBe(
    '/data/model-keys/8c778733827680b3c23461a0a14c6678a13fdfaea92c5fa3f558438edb5d36cb.bin',
  )
})

test('a founder whose own server moved to another port finds the sign-in, the designs and the model key', async () => {
  const userData = temporaryFolder()
  const startAt = async (port: number, key?: string) => {
    const application = await startApplication({
      userData,
      environment: { QUORVANE_API_URL: `http://127.0.0.1:${port}`, ...(key && { QUORVANE_SERVER_KEY: key }) },
    })
    const snapshot = async () =>
      ((await application.invoke('studio:snapshot', 'northwind')) as StudioSnapshot).projects.map(
        ({ id }) => id,
      )
    return { ...application, snapshot }
  }
  // Without the key of its own server, the application keeps its data as earlier versions always did.
  const projects: string[] = []
  // Each port gets its own folder in this phase, so the two starts leave two separate sets of
  // projects. The model key is saved under 3311 only.
  for (const port of [3200, 3311]) {
    const earlier = await startAt(port)
    await earlier.signIn(ADA)
    projects.push(...(await earlier.snapshot()))
    if (port === 3311) await earlier.invoke('deepseek:save', ADA.id, 'sk-secret')
  }

  // The first start, at 3322, has to gather what 3200 and 3311 left; the second shows that the
  // data stays found after another change of port.
  for (const port of [3322, 3200]) {
    const now = await startAt(port, '/server/server-key')
    // The server knows the session, as it has the same records.
    now.api.instead.set('/api/auth/get-session', () =>
      Response.json({ user: { id: ADA.id, email: ADA.email } }),
    )
    now.api.instead.set('/trpc/listWorkspaces', () => Response.json({ result: { data: ADA.workspaces } }))
    expect(await now.invoke('auth:getSession')).toMatchObject({ user: { email: ADA.email } })
    // Both sides are sorted because merged folders promise no order of projects.
    expect((await now.snapshot()).sort()).toEqual(projects.sort())
    expect(await now.invoke('deepseek:status', ADA.id)).toEqual({ configured: true })
  }
})

test('of a file that was changed at two ports the newer counts, and the older is kept', () => {
  const userData = temporaryFolder()
  const write = (port: number, name: string, text: string, changedAt: number) => {
    const file = path.join(accountFolder(userData, `http://127.0.0.1:${port}`, 'ada'), name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, text)
    // utimesSync takes seconds while the suffix of a set-aside file comes from milliseconds: 1000
    // here becomes older-1000000 below.
    utimesSync(file, changedAt, changedAt)
  }
  // The two names have their newer copy at opposite ports, so the result can't depend on which
  // folder is merged first.
  write(3200, 'a/theme.css', 'old', 1000)
  write(3311, 'a/theme.css', 'new', 2000)
  write(3200, 'b.json', 'new', 2000)
  write(3311, 'b.json', 'old', 1000)
  // Equal content leaves one file and no older copy, although the times differ.
  write(3200, 'same', 'same', 1000)
  write(3311, 'same', 'same', 2000)
  bringHome(userData, own, 'ada')
  const home = accountFolder(userData, own.origin, 'ada')
  // The recursive listing also names the folder a, which can't be read as a file.
  expect(
    Object.fromEntries(
      allFiles(home)
        .filter(name => name !== 'a')
        .map(name => [name, readFileSync(path.join(home, name), 'utf8')]),
    ),
  ).toEqual({
    'a/theme.css': 'new',
    'a/theme.css.older-1000000': 'old',
    'b.json': 'new',
    'b.json.older-1000000': 'old',
    same: 'same',
  })
})

test('the data of another server and of another account stays where it is', () => {
  const userData = temporaryFolder()
  // The first origin is no loopback port, and the second is one but holds another account, so
  // neither qualifies for ada.
  for (const [origin, account] of [
    ['https://api.example', 'ada'],
    ['http://127.0.0.1:3311', 'ben'],
  ] as const)
    mkdirSync(accountFolder(userData, origin, account), { recursive: true })
  const before = allFiles(userData)
  bringHome(userData, own, 'ada')
  expect(allFiles(userData)).toEqual(before)
})
