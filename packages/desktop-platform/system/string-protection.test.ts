import { spawnSync } from 'node:child_process'
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { build } from 'esbuild'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStringProtection } from './string-protection.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'quorvane-keys-'))
  // No keychain answers here, whatever this machine has.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${folder}/none`)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

test.skipIf(process.platform !== 'linux')(
  'an installed application keeps nothing without a keychain',
  async () => {
    const strings = createStringProtection({ name: 'Quorvane Test', keyFolder: () => undefined })
    expect(await strings.available()).toBe(false)
    await expect(strings.encrypt('secret')).rejects.toThrow('The system keychain is locked or missing.')
  },
)

test.skipIf(process.platform !== 'linux')(
  'a development build uses a private key file, after one warning',
  async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    const open = () => createStringProtection({ name: 'Quorvane Test', keyFolder: () => folder })
    const strings = open()
    expect(await strings.available()).toBe(true)
    const sealed = await strings.encrypt('secret ä')
    expect(Buffer.from(sealed).includes('secret')).toBe(false)
    expect(await open().decrypt(sealed)).toBe('secret ä')
    expect(statSync(path.join(folder, 'development-key')).mode & 0o777).toBe(0o600)
    expect(warn).toHaveBeenCalledTimes(1)

    const changed = Uint8Array.from(sealed)
    changed[changed.length - 1]! ^= 1
    await expect(strings.decrypt(changed)).rejects.toThrow()
    const installed = createStringProtection({ name: 'Quorvane Test', keyFolder: () => undefined })
    await expect(installed.decrypt(sealed)).rejects.toThrow('This was kept by a development build.')
  },
)

test.skipIf(process.platform !== 'linux')(
  'a damaged key file is kept aside, and a new one made',
  async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    writeFileSync(path.join(folder, 'development-key'), 'half')
    const open = () => createStringProtection({ name: 'Quorvane Test', keyFolder: () => folder })
    const sealed = await open().encrypt('secret')
    expect(await open().decrypt(sealed)).toBe('secret')
    expect(readdirSync(folder).filter(name => name.startsWith('development-key.damaged-'))).toHaveLength(1)
  },
)

const hasKeychain = ['dbus-run-session', 'gnome-keyring-daemon'].every(
  program => spawnSync(program, ['--version']).status === 0,
)

test.skipIf(!hasKeychain)('with a real keychain the key outlives the process', async () => {
  // Inside the repository, where installed packages are found.
  const program = path.resolve('.cache', path.basename(folder), 'keys.mjs')
  await build({
    stdin: {
      contents: `
        import { createStringProtection } from './string-protection.ts'
        const strings = createStringProtection({ name: 'Quorvane Test', keyFolder: () => undefined })
        const [way, text] = process.argv.slice(2)
        if (way === 'encrypt') console.log(Buffer.from(await strings.encrypt(text)).toString('base64'))
        else console.log(await strings.decrypt(Buffer.from(text, 'base64')))`,
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    outfile: program,
  })
  const session = `printf pass | gnome-keyring-daemon --unlock --components=secrets >/dev/null 2>&1
sealed=$("$0" "$1" encrypt hello) && "$0" "$1" decrypt "$sealed"`
  const { stdout } = spawnSync('dbus-run-session', ['--', 'sh', '-c', session, process.execPath, program], {
    encoding: 'utf8',
    env: { ...process.env, XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder },
  })
  rmSync(path.dirname(program), { recursive: true })
  expect(stdout.trim()).toBe('hello')
})

test('a keychain that was locked works once it is unlocked', async () => {
  const held = { locked: true, key: '' }
  vi.doMock('@napi-rs/keyring', () => ({
    AsyncEntry: class {
      async getPassword() {
        if (held.locked) throw new Error('locked')
        return held.key
      }
      async setPassword(key: string) {
        held.key = key
      }
    },
  }))
  const strings = createStringProtection({ name: 'Quorvane Test', keyFolder: () => undefined })
  expect(await strings.available()).toBe(false)
  held.locked = false
  expect(await strings.decrypt(await strings.encrypt('secret'))).toBe('secret')
  vi.doUnmock('@napi-rs/keyring')
})
