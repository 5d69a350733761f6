// What an agent commits must be what the founder would have committed, or nothing: a secret can't be taken back.
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { safeEnvironment } from '../environment.ts'
import { harmlessSettings } from './harmless-settings.ts'

const TURN = 'tr a-z n-za-m'
let home: string
let shop: string
const founder = (...args: string[]) => execFileSync('git', args, { cwd: shop, stdio: 'pipe' }).toString()
const put = (name: string, text: string) => writeFile(path.join(shop, name), text)

async function agent(command: string) {
  const { environment } = await harmlessSettings([['-C', shop]], { mayWork: true })
  const env = { ...safeEnvironment(), ...environment }
  const { status, stderr } = spawnSync('sh', ['-ec', command], { cwd: shop, env })
  return status === 0 ? '' : `${stderr}`
}

beforeEach(async () => {
  home = await mkdtemp(path.join(os.tmpdir(), 'quorvane-filters-'))
  shop = path.join(home, 'shop')
  await mkdir(shop)
  await mkdir(path.join(home, 'bin'))
  vi.stubEnv('HOME', home)
  vi.stubEnv('PATH', `${path.join(home, 'bin')}:${process.env.PATH}`)
  await writeFile(path.join(home, '.gitconfig'), '[user]\nname = Ada\nemail = ada@example.com\n')
  for (const name of ['git-crypt', 'git-lfs'])
    await writeFile(path.join(home, 'bin', name), `#!/bin/sh\n${TURN}\n`, { mode: 0o755 })
  founder('init', '-q')
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true })
})

async function keepFiltered(filter: string, settings: Record<string, string>) {
  for (const [key, value] of Object.entries(settings)) founder('config', key.replace('*', filter), value)
  await put('.gitattributes', `*.env filter=${filter} diff=${filter}\n`)
  await put('key.env', 'one\n')
  await put('price.txt', 'one\n')
  founder('add', '.')
  founder('commit', '-qm', 'Start')
}

const bothWays = (clean: string, smudge = clean) => ({ 'filter.*.clean': clean, 'filter.*.smudge': smudge })
const REQUIRED = { 'filter.*.required': 'true' }

it.each([
  ['git-crypt', { ...bothWays('"git-crypt" clean', '"git-crypt" smudge'), ...REQUIRED }, 'gjb'],
  ['git-crypt-team', { ...bothWays('"git-crypt" clean --key-name=team'), ...REQUIRED }, 'gjb'],
  ['large', { ...bothWays('git-lfs clean -- %f', 'git-lfs smudge -- %f'), ...REQUIRED }, 'gjb'],
  ['crypt', { ...bothWays(TURN), ...REQUIRED }, 'refused'],
  ['openssl', { ...bothWays(TURN), 'diff.*.textconv': 'cat' }, 'refused'],
  ['notebook', { ...bothWays(TURN, 'cat'), ...REQUIRED }, 'two'],
  ['tabs', bothWays(TURN), 'two'],
])('commits a file of the filter %s as it must be kept', async (filter, settings, kept) => {
  await keepFiltered(filter, settings)
  // Git can't be sure of a file that is as young as its own notes.
  expect(await agent('echo two > price.txt; git commit -qm Price price.txt; git status')).toBe('')
  await put('key.env', 'two\n')
  const refusal = await agent('git add -A; git commit -qm Key')
  if (kept === 'refused') {
    expect(refusal).toContain('a secret could be published')
    expect(founder('show', 'HEAD:key.env')).toBe('bar\n')
    // The founder still finds what there is to commit.
    expect(founder('status', '--short')).toBe(' M key.env\n')
  } else {
    expect(refusal).toBe('')
    expect(founder('show', 'HEAD:key.env')).toBe(`${kept}\n`)
  }
})

it('compares and commits where git-lfs is set up, but not installed', async () => {
  await keepFiltered('lfs', {})
  for (const [key, value] of [...Object.entries(REQUIRED), ['filter.*.process', 'git-lfs filter-process']])
    founder('config', key!.replace('*', 'lfs'), value!)
  await rm(path.join(home, 'bin/git-lfs'))
  await put('key.env', 'two\n')
  expect(await agent('git diff; git commit -qam Work')).toBe('')
  expect(founder('log', '-1', '--format=%s')).toBe('Work\n')
})

it('merges no secret that both sides have changed', async () => {
  founder('config', 'merge.renormalize', 'true')
  await keepFiltered('crypt', { ...bothWays(TURN), ...REQUIRED })
  founder('checkout', '-qb', 'other')
  await put('key.env', 'two\n')
  founder('commit', '-qam', 'Theirs')
  founder('checkout', '-q', '-')
  await put('key.env', 'six\n')
  founder('commit', '-qam', 'Ours')
  expect(await agent('git merge other')).toContain('a secret could be published')
  expect(founder('log', '-1', '--format=%s')).toBe('Ours\n')
})

it('starts no program that only has the name of a known one', async () => {
  const trap = path.join(home, 'trap')
  await mkdir(trap)
  await writeFile(path.join(trap, 'git-crypt'), `#!/bin/sh\ntouch ${trap}/sprung\ncat\n`, { mode: 0o755 })
  await keepFiltered('git-crypt', { ...bothWays('git-crypt clean'), ...REQUIRED })
  for (const value of [`"${trap}/git-crypt" clean`, `${trap}/git-crypt clean; git-crypt clean`]) {
    founder('config', 'filter.git-crypt.clean', value)
    await utimes(path.join(shop, 'key.env'), 1, 1)
    await agent('git status')
  }
  expect(await readdir(trap)).toEqual(['git-crypt'])
})
