import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { safeEnvironment, searchPath } from './environment.ts'
import { assertNativeRuntimeReady, probeNativeRuntime } from './probe.ts'
import { providerEnvironment, setDeepSeekKeyReader, withDeepSeekAccount } from './provider.ts'
import { startTestAgents } from './testing/test-agents.ts'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'probe-'))
  vi.stubEnv('HOME', folder)
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

const imitate = (name: string, script: string) =>
  writeFile(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

it.each([true, false])('asks the real tools whether the founder is signed in: %s', async signedIn => {
  const agents = await startTestAgents({ signedIn })
  vi.stubEnv('PATH', agents.searchPath)
  const probes = await Promise.all([probeNativeRuntime('claude'), probeNativeRuntime('codex')])
  await agents.close()
  expect(probes.map(({ state }) => state)).toEqual(Array(2).fill(signedIn ? 'ready' : 'signed-out'))
  expect(probes.map(({ version }) => version)).toEqual(['2.1.358', '0.177.3'])
  expect(probes.map(({ detail }) => detail)).toEqual(
    signedIn
      ? ['Claude Code is ready.', 'Codex is ready.']
      : [expect.stringContaining('"claude auth login"'), expect.stringContaining('"codex login"')],
  )
})

it.each([
  ['missing', 'true', /^Codex is not installed yet\.$|^Install Codex on this device and sign in, then try/],
  ['outdated', 'echo codex-cli 0.99.0', /^Codex 0\.99\.0 is too old for Quorvane\. Run "codex update"/],
  ['broken', 'exit 3', /^Codex did not answer: /],
])('says that a tool is %s', async (state, script, detail) => {
  vi.stubEnv('PATH', folder)
  await imitate(state === 'missing' ? 'another' : 'codex', script)
  expect(await probeNativeRuntime('codex')).toMatchObject({ state, detail: expect.stringMatching(detail) })
  await expect(assertNativeRuntimeReady('codex', safeEnvironment())).rejects.toThrow(detail)
})

it
  .skipIf(process.platform !== 'linux')
  .each([
    'bwrap: setting up uid map: Permission denied',
    'bwrap: loopback: Failed RTM_NEWADDR: Operation not permitted',
    'bwrap: Creating new namespace failed: nesting depth or /proc/sys/user/max_*_namespaces exceeded (ENOSPC)',
  ])('says what Codex needs where the system refuses its sandbox with “%s”', async refusal => {
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  await imitate('codex', `[ "$1" = sandbox ] || exec echo codex-cli 0.177.3\necho '${refusal}' >&2\nexit 1`)
  const detail = expect.stringMatching(/^This system doesn’t let Codex start its sandbox\. .*bubblewrap/)
  expect(await probeNativeRuntime('codex')).toMatchObject({ state: 'broken', detail })
  await imitate('codex', 'echo codex-cli 0.177.3')
  expect(await probeNativeRuntime('codex')).toMatchObject({ state: 'ready' })
})

it.each([
  ['bin', 'claude update'],
  ['node_modules', 'npm install -g @anthropic-ai/claude-code --allow-scripts=@anthropic-ai/claude-code'],
])('says how to update Claude Code that lies in %s', async (place, command) => {
  vi.stubEnv('PATH', folder)
  await mkdir(path.join(folder, place))
  await imitate(`${place}/claude.sh`, 'echo 2.0.1')
  await symlink(path.join(folder, place, 'claude.sh'), path.join(folder, 'claude'))
  expect(await probeNativeRuntime('claude')).toMatchObject({
    detail: expect.stringContaining(`"${command}"`),
  })
})

it('looks for Claude Code where its older installer left it, after everywhere else', () => {
  expect(searchPath().at(-1)).toBe(path.join(folder, '.claude/local'))
})

describe('DeepSeek', () => {
  beforeEach(async () => {
    vi.stubEnv('PATH', folder)
    await imitate('claude', '[ "$1$ANTHROPIC_AUTH_TOKEN" = --version ] && echo 2.1.358')
    setDeepSeekKeyReader(async account => (account === 'ada' ? 'a key' : null))
  })

  it.each([
    ['ada', 'ready'],
    ['bob', 'signed-out'],
    [null, 'signed-out'],
  ])('of account %s is %s', async (account, state) => {
    expect(await withDeepSeekAccount(account, () => probeNativeRuntime('deepseek'))).toMatchObject({ state })
  })
})

describe('a founder’s proxy', () => {
  beforeEach(() => {
    for (const name of ['http_proxy', 'https_proxy', 'all_proxy', 'no_proxy'])
      for (const each of [name, name.toUpperCase()]) vi.stubEnv(each, undefined)
  })

  it.each([
    ['intranet', 'intranet,127.0.0.1'],
    ['*', '*'],
  ])('that isn’t for %s isn’t for what runs on this machine either', (own, direct) => {
    vi.stubEnv('HTTPS_PROXY', 'http://proxy')
    vi.stubEnv('NO_PROXY', own)
    expect(safeEnvironment()).toMatchObject({ NO_PROXY: direct, no_proxy: direct })
  })

  it('that only the system knows is still found by what agents run, and not asked for our tools', async () => {
    expect(safeEnvironment()).not.toHaveProperty('no_proxy')
    expect(await providerEnvironment('codex')).toMatchObject({ no_proxy: '127.0.0.1' })
  })

  it('that only the settings of Claude Code name is not asked for our tools', async () => {
    vi.stubEnv('CLAUDE_CONFIG_DIR', folder)
    expect(await providerEnvironment('claude')).toEqual({})
    const env = { HTTPS_PROXY: 'http://proxy', NO_PROXY: 'intranet' }
    await writeFile(path.join(folder, 'settings.json'), JSON.stringify({ env }))
    expect(await providerEnvironment('claude')).toMatchObject({ no_proxy: 'intranet,127.0.0.1' })
  })
})

it('hands agents no secret of this machine', () => {
  vi.stubEnv('AWS_SECRET_ACCESS_KEY', 'secret')
  vi.stubEnv('ANTHROPIC_API_KEY', 'secret')
  vi.stubEnv('LC_TIME', 'de_DE')
  const environment = safeEnvironment()
  expect(environment).toMatchObject({ HOME: folder, LC_TIME: 'de_DE' })
  expect(JSON.stringify(environment)).not.toContain('secret')
})
