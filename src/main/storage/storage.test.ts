/*
 * Tests three layers of local storage: the scope that maps an account's workspaces to folders, the
 * studio services built on that scope, and the encrypted file for one secret. The studio tests
 * share a scope with two workspaces that is made afresh before each test, and record every build
 * to show what is reused. The secret tests use a fake keychain that can be locked, and look at the
 * bytes and modes on disk.
 */
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { fakePlatform } from '../testing/fake-platform.ts'
import { temporaryFolder } from '../testing/start-application.ts'
import { keptFor } from './kept-for.ts'
import { createProtectedTokenStore } from './protected-token-store.ts'
import { DesktopStorageScope } from './storage-scope.ts'
import { createScopedStudioServices } from './studio-services.ts'

const SIGNED_OUT = 'Sign in before accessing local company files.'
const UNAVAILABLE = 'This workspace is unavailable to the signed-in account.'

describe('the storage scope', () => {
  test('keeps the folders of servers, accounts and workspaces apart', () => {
    const scope = new DesktopStorageScope('/data', keptFor('https://api.example', false))
    scope.setAccount('ada', [{ id: 'w1', slug: 'one' }])
    // Where data of earlier releases lies.
    expect(scope.workspaceRoot('one')).toBe('/data/accounts/e91cdb47052c095bd090354d/ada/workspaces/w1')
    const other = new DesktopStorageScope('/data', keptFor('https://other.example', false))
    other.setAccount('ada', [])
    expect(other.accountRoot()).not.toBe(scope.accountRoot())
  })

  test('refuses what the account does not own', () => {
    const scope = new DesktopStorageScope('/data', keptFor('https://api.example', false))
    expect(() => scope.workspaceRoot('one')).toThrow(SIGNED_OUT)
    // The id is looked up before the account, so being signed out shows here as an unavailable
    // workspace, while workspaceRoot asks for the account first.
    expect(() => scope.rootForId('w1')).toThrow(UNAVAILABLE)
    scope.setAccount('ada', [{ id: 'w1', slug: 'one' }])
    // Slugs are keys of a Map, so __proto__ finds nothing inherited, and a slug is never joined
    // into a path.
    for (const foreign of ['two', '../one', '__proto__', '']) {
      expect(() => scope.workspaceRoot(foreign)).toThrow(UNAVAILABLE)
    }
    // This method takes ids, and one is only a slug.
    expect(() => scope.rootForId('one')).toThrow(UNAVAILABLE)
  })

  // Ids become folder names: 1 to 128 letters, digits, underscores or hyphens. The last row is one
  // character too long.
  test.each([
    ['ada.b', 'w1'],
    ['ada', '..'],
    ['ada', 'a/b'],
    ['', 'w1'],
    ['ada', 'x'.repeat(129)],
  ])('a catalog with %s and %s is refused whole', (account, id) => {
    const scope = new DesktopStorageScope('/data', keptFor('https://api.example', false))
    scope.setAccount('before', [{ id: 'w0', slug: 'zero' }])
    expect(() => scope.setAccount(account, [{ id, slug: 'one' }])).toThrow('Invalid local identity.')
    // Every id is checked before anything is assigned, so the earlier account and its catalog
    // survive a refused call.
    expect([scope.accountId(), scope.catalog()]).toEqual(['before', [{ id: 'w0', slug: 'zero' }]])
  })
})

describe('the studio of a workspace', () => {
  let scope: DesktopStorageScope
  let built: string[]
  let services: ReturnType<typeof createServices>
  // The builder hands back the identity it was given, which lets the tests read its slug and call
  // isCurrent.
  const createServices = () =>
    createScopedStudioServices(scope, workspace => {
      built.push(workspace.workspaceSlug)
      return workspace
    })

  beforeEach(() => {
    scope = new DesktopStorageScope(temporaryFolder(), keptFor('https://api.example', false))
    scope.setAccount('ada', [
      { id: 'w1', slug: 'one' },
      { id: 'w2', slug: 'two' },
    ])
    built = []
    services = createServices()
  })

  test('is built once, and background work leaves the selection alone', () => {
    expect(services.resolve({ workspaceSlug: 'two' })).toBe(services.forWorkspace('two'))
    // This builds one without selecting it, so the resolve without a selector still gives two.
    services.forWorkspace('one')
    expect(services.resolve().workspaceSlug).toBe('two')
    expect(built).toEqual(['two', 'one'])
    // The selected workspace has left the catalog, so the choice falls back to the first one
    // remaining.
    scope.setAccount('ada', [{ id: 'w1', slug: 'one' }])
    expect(services.resolve().workspaceSlug).toBe('one')
  })

  test('is found by a project, in the first workspace that holds it', () => {
    // The lookup asks only whether the project's folder exists; the content of set.json plays no
    // part.
    const project = (slug: string, id: string) => {
      const folder = path.join(scope.workspaceRoot(slug), 'studio/sets', id)
      mkdirSync(folder, { recursive: true })
      writeFileSync(path.join(folder, 'set.json'), '{}')
    }
    project('two', 'set-a')
    project('two', 'set-b')
    // set-b now lies in both workspaces, and one wins because it comes first in the catalog,
    // though its copy was made last.
    project('one', 'set-b')
    expect(services.resolve({ projectId: 'set-a' }).workspaceSlug).toBe('two')
    expect(services.resolve({ projectId: 'set-b' }).workspaceSlug).toBe('one')
    expect(() => services.resolve({ projectId: 'set-c' })).toThrow(
      'Project is unavailable to the signed-in account.',
    )
    // After the prefix only lower-case letters, digits and hyphens pass, so the dots and the slash
    // are refused before a path is built.
    expect(() => services.resolve({ projectId: 'set-../set-a' })).toThrow('Invalid project id.')
  })

  test('ends with the account', () => {
    const studio = services.resolve({ workspaceSlug: 'one' })
    expect(studio.isCurrent()).toBe(true)
    // Clearing the scope is what makes isCurrent false: it asks for the workspace root again and
    // takes the error as a no. Clearing the services drops the built studios and the selection.
    scope.clear()
    services.clear()
    expect(studio.isCurrent()).toBe(false)
    expect(() => services.resolve({ workspaceSlug: 'one' })).toThrow(SIGNED_OUT)
    expect(() => services.resolve()).toThrow(SIGNED_OUT)
    // Being signed in with an empty catalog is a different failure from being signed out.
    scope.setAccount('ben', [])
    expect(() => services.resolve()).toThrow('Select a workspace first.')
  })
})

describe('a protected secret', () => {
  // The default folder doesn't exist yet, so a write has to create it, and a refused write can be
  // seen to have created nothing.
  const setUp = (identity = 'https://api.example', folder = path.join(temporaryFolder(), 'new')) => {
    const { platform, keychain } = fakePlatform({ userData: folder })
    const file = path.join(folder, 'desktop-auth.bin')
    // Puts text in the file without going through write, to reach content that write would never
    // produce. The bytes are reversed because that is the fake keychain's encryption.
    const saved = (text: string) => {
      mkdirSync(folder, { recursive: true })
      writeFileSync(file, Buffer.from(text).reverse())
    }
    return {
      store: createProtectedTokenStore(platform.strings, file, identity),
      keychain,
      file,
      folder,
      saved,
    }
  }

  test('is written whole, in the stored form, for its owner alone', async () => {
    const { store, file, folder } = setUp()
    await store.write('a.b')
    expect(await store.read()).toBe('a.b')
    expect(readFileSync(file).reverse().toString()).toBe(
      '{"version":1,"apiOrigin":"https://api.example","token":"a.b"}',
    )
    // No temporary file is left beside the renamed one.
    expect(readdirSync(folder)).toEqual(['desktop-auth.bin'])
    // The mask strips the file type bits and leaves the permissions.
    expect([statSync(file).mode & 0o777, statSync(folder).mode & 0o777]).toEqual([0o600, 0o700])
    // The same file decrypts here too, but the origin stored inside it differs from this store's
    // identity.
    expect(await setUp('https://other.example', folder).store.read()).toBeNull()
    await store.write(null)
    // Deleting a file that is already gone is no error.
    await store.write(null)
    expect(await store.read()).toBeNull()
  })

  test('needs the keychain only when there is something to keep or to read', async () => {
    const { store, keychain, folder } = setUp()
    keychain.unlocked = false
    // The file is looked for before the keychain is asked, so a locked keychain doesn't matter
    // when nothing is saved.
    expect(await store.read()).toBeNull()
    await expect(store.write('a.b')).rejects.toThrow('Unlock your system keychain to sign in to Quorvane.')
    // The keychain is asked before the folder is made, so the refusal leaves no trace on disk.
    expect(() => readdirSync(folder)).toThrow()
    keychain.unlocked = true
    await store.write('a.b')
    keychain.unlocked = false
    await expect(store.read()).rejects.toThrow('Unlock your system keychain')
  })

  // An array counts as an object without the two fields and reads as no secret, like a record
  // lacking its token. Null and numbers are refused as invalid, and broken JSON fails in the
  // parser.
  test.each([
    ['[]', null],
    ['{"apiOrigin":"https://api.example"}', null],
    ['null', 'Saved session is invalid.'],
    ['7', 'Saved session is invalid.'],
    ['{', 'JSON'],
  ])('%s in the file', async (text, failure) => {
    const { store, saved } = setUp()
    saved(text)
    if (failure) await expect(store.read()).rejects.toThrow(failure)
    else expect(await store.read()).toBeNull()
  })
})
