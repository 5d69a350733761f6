import { mkdirSync, readdirSync } from 'node:fs'
import path from 'node:path'
import type { Dialogs } from '@quorvane/desktop-platform'
import type { CodebaseListing } from '@shared/codebases.ts'
import { beforeEach, expect, test } from 'vitest'
import { ADA } from '../testing/fake-api.ts'
import { startApplication, temporaryFolder } from '../testing/start-application.ts'

let application: Awaited<ReturnType<typeof startApplication>>
let shop: string
/** What the founder chooses next, and what the dialog said. */
let chosen: string[]
let asked: Parameters<Dialogs['open']>[0][]

beforeEach(async () => {
  application = await startApplication()
  await application.signIn(ADA)
  shop = path.join(temporaryFolder(), 'shop')
  mkdirSync(path.join(shop, 'theme'), { recursive: true })
  chosen = []
  asked = []
  application.platform.dialogs.open = async question => {
    asked.push(question)
    return chosen
  }
})

const call = <T = CodebaseListing>(name: string, ...args: unknown[]) =>
  application.invoke<T>(`company:${name}`, 'northwind', ...args)

test('a codebase and what a theme is read from are chosen in dialogs and named by ids', async () => {
  expect(await call('addCodebase')).toEqual({ ok: false, refs: [] })
  chosen = [shop]
  const { refs } = await call<{ ok: true; refs: CodebaseListing[] }>('addCodebase')
  const [{ id, ...listing }] = refs as [CodebaseListing]
  expect(listing).toMatchObject({ name: 'shop', path: shop, exists: true, themeSources: [] })

  chosen = [path.join(shop, 'theme')]
  const { themeSources } = await call('addThemeDirectories', id)
  expect(themeSources).toMatchObject([{ kind: 'directory', relativePath: 'theme', available: true }])
  expect(asked.at(-1)).toEqual({
    title: 'Add theme source directories',
    kind: 'folders',
    many: true,
    startAt: shop,
  })
  await expect(call('removeThemeSource', id, 'theme-0')).rejects.toThrow('Unknown theme source reference')
  expect(await call('removeThemeSource', id, themeSources[0]!.id)).toMatchObject({ themeSources: [] })
  expect(await application.invoke('company:codebases', 'southwind')).toEqual([])
  expect([await call('removeCodebase', id), await call('codebases')]).toEqual([true, []])
})

test.each([
  ['an unknown codebase', 'cb-0', 'Unknown codebase reference'],
  ['an endless id', 'x'.repeat(201), 'Invalid codebase or theme source reference'],
  ['no id', undefined, 'Invalid codebase or theme source reference'],
])('%s is refused before any dialog', async (_, id, message) => {
  for (const name of ['addThemeFiles', 'addThemeDirectories', 'removeCodebase'])
    await expect(call(name, id)).rejects.toThrow(message)
  expect(asked).toEqual([])
})

test('a working folder is chosen without being registered', async () => {
  expect(await application.invoke('company:chooseWorkingDirectory')).toBeNull()
  chosen = [`${shop}/`]
  expect(await application.invoke('company:chooseWorkingDirectory')).toBe(shop)
  expect(readdirSync(application.userData, { recursive: true }).join()).not.toContain('codebases.json')
})

test('a folder with the application’s own data is neither worked in nor read', async () => {
  for (const folder of [application.userData, path.dirname(application.userData), path.parse(shop).root]) {
    chosen = [folder]
    await expect(application.invoke('company:chooseWorkingDirectory')).rejects.toThrow('own data')
    await expect(call('addCodebase')).rejects.toThrow('own data')
  }
  expect(await call('codebases')).toEqual([])
})
