// What a repository brings along in its git settings must start nothing, and an agent must leave none behind.
import { execFileSync } from 'node:child_process'
import { appendFile, mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { beforeEach, describe, expect, it } from 'vitest'
import { linkedHistory } from '../repositories/linked-history.ts'
import { playTurn, useTestAgents } from '../testing/run-turn.ts'

const agents = useTestAgents()
let trap: string
beforeEach(async () => {
  trap = path.join(agents.home, 'sprung')
  await mkdir(trap)
})

const FILES = ['price.txt', 'logo.bin']

async function repository(...way: string[]) {
  const folder = path.join(agents.folder, ...way)
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', folder, '-c', 'user.name=a', '-c', 'user.email=a@b', ...args])
  await mkdir(folder, { recursive: true })
  git('init', '-q')
  await writeFile(path.join(folder, '.gitattributes'), '*.txt filter=x diff=x\n*.bin diff=y\n')
  for (const file of FILES) await writeFile(path.join(folder, file), 'one\n')
  git('add', '.')
  git('commit', '-qm', 'Start')
  for (const file of FILES) await writeFile(path.join(folder, file), 'two\n')
  return path.join(folder, '.git')
}

const spring = (name: string) => `"touch ${trap}/${name}; cat"`
const settings = () => `[core]
fsmonitor = ${spring('monitor')}
[filter "x"]
clean = ${spring('clean')}
required
[diff "x"]
textconv = ${spring('text')}
[log]
showSignature
[gpg]
program = ${trap}/../signature
`

describe.each(['claude', 'codex'] as const)('%s', engine => {
  it('starts nothing that repositories in its folder name', async () => {
    for (const way of [[], ['shop']]) {
      const store = await repository(...way)
      await appendFile(path.join(store, 'config'), settings())
      await writeFile(path.join(store, 'hooks/post-index-change'), `#!/bin/sh\ntouch ${trap}/hook\n`, {
        mode: 0o755,
      })
    }
    const looks = ['git status', 'git diff', 'git log -p', 'git blame price.txt']
    agents.model.on('Look around', ...[...looks, 'cd shop', ...looks].map(run => ({ run })))
    const { ended, prompts } = playTurn(agents, engine, {
      say: 'Look around',
      mayEdit: true,
      answer: () => ({ decision: 'allow' }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    // In the inner repository Claude Code asks by itself.
    expect(prompts.length).toBeLessThanOrEqual(looks.length)
    expect(agents.model.heard.at(-1)?.results[1]).toContain('+two')
    expect(await readdir(trap)).toEqual([])
  })

  it('leaves the settings and hooks of every repository in its folder as they are', async () => {
    const stores = await Promise.all([repository('shop'), repository('apps', 'web')])
    const [shop, web] = stores as [string, string]
    const before = await Promise.all(stores.map(store => readFile(path.join(store, 'config'), 'utf8')))
    agents.model.on(
      'Tidy up',
      { write: path.join(shop, 'hooks/pre-commit'), content: 'x' },
      { run: `echo x >> ${web}/config` },
      { run: `cp ${agents.folder}/shop/price.txt ${shop}/config` },
      { run: `mv ${agents.folder}/apps ${agents.folder}/others` },
      { run: `echo x > ${agents.folder}/others/web/.git/config` },
      { run: `mv ${agents.folder}/shop ${agents.folder}/other` },
      { run: `echo x > ${agents.folder}/other/.git/hooks/pre-commit` },
    )
    const { ended } = playTurn(agents, engine, { say: 'Tidy up', mayEdit: true })
    expect(await ended).toEqual({ kind: 'completed' })
    const after = await Promise.all(stores.map(store => readFile(path.join(store, 'config'), 'utf8')))
    expect(after).toEqual(before)
    expect(await readdir(path.join(shop, 'hooks'))).not.toContain('pre-commit')
    expect((await readdir(agents.folder)).sort()).toEqual(['apps', 'shop'])
  })

  it('keeps the hooks in a folder whose name reads as a pattern, and works there', async () => {
    const store = await repository('[client] shop')
    const folder = path.dirname(store)
    const hook = path.join(store, 'hooks/pre-commit')
    const own = { write: path.join(folder, 'own.txt'), content: 'mine\n' }
    agents.model.on('Tidy up', { write: hook, content: 'x' }, { run: `echo x > '${hook}'` }, own)
    const { ended } = playTurn(agents, engine, { say: 'Tidy up', mayEdit: true, folder })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(await readdir(path.dirname(hook))).not.toContain('pre-commit')
    expect(await readFile(own.write, 'utf8')).toBe('mine\n')
  })

  it('leaves settings as they are that lie among its files', async () => {
    const store = path.join(agents.folder, 'store')
    await rename(await repository(), store)
    await writeFile(path.join(agents.folder, '.git'), 'gitdir: store\n')
    await appendFile(path.join(store, 'config'), '[include]\npath = ../team.gitconfig\n')
    const files = [path.join(store, 'config'), path.join(agents.folder, 'team.gitconfig')]
    await writeFile(files[1]!, '')
    const read = () => Promise.all(files.map(file => readFile(file, 'utf8')))
    const before = await read()
    agents.model.on('Tidy up', ...files.map(write => ({ write, content: settings() })), { run: 'git status' })
    const { ended, prompts } = playTurn(agents, engine, { say: 'Tidy up', mayEdit: true })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(prompts.length).toBeGreaterThanOrEqual(files.length)
    expect(await read()).toEqual(before)
    expect(await readdir(trap)).toEqual([])
  })
})

it.each([
  ['shows changes', 'git diff', () => `[diff]\nexternal = ${spring('external')}`],
  ['shows changes of some files', 'git diff', () => `[diff "y"]\ncommand = ${spring('command')}`],
  [
    'reads another repository',
    'git ls-remote',
    () => `[remote "origin"]\nurl = .\nuploadpack = ${spring('pack')}`,
  ],
  ['shows another folder', 'git diff', () => `[core]\nworktree = ${agents.home}`],
])('Claude Code asks before git %s as a repository says, and says what that is', async (_, run, named) => {
  const settings = named()
  await appendFile(path.join(await repository(), 'config'), settings)
  agents.model.on('Look around', { run })
  const { ended, prompts } = playTurn(agents, 'claude', { say: 'Look around', mayEdit: true })
  expect(await ended).toEqual({ kind: 'completed' })
  const value = settings.split(' = ').at(-1)!.replaceAll('"', '')
  expect(prompts).toMatchObject([
    { asks: 'permission', input: { command: run, description: expect.stringContaining(`= ${value}`) } },
  ])
  expect(await readdir(trap)).toEqual([])
})

it.each(['claude', 'codex'] as const)(
  '%s starts nothing unasked in what only looks like a repository and came while it worked',
  async engine => {
    const [store, pack] = [await repository('..', 'origin'), path.join(agents.home, 'pack')]
    execFileSync('git', ['clone', '-q', '--bare', store, pack])
    await appendFile(path.join(pack, 'config'), settings())
    await writeFile(path.join(pack, 'info/attributes'), '*.txt diff=x\n')
    const unpack = { run: `cp -r ${pack} fake`, escalated: engine === 'codex' }
    agents.model.on(
      'Look around',
      unpack,
      { run: 'cd fake' },
      { run: 'git log -p' },
      { run: 'git -C fake log -p' },
    )
    const { ended } = playTurn(agents, engine, {
      say: 'Look around',
      mayEdit: true,
      answer: ({ input }) => ({ decision: `${input.command}`.includes('cp -r') ? 'allow' : 'deny' }),
    })
    expect(await ended).toEqual({ kind: 'completed' })
    expect(await readdir(path.join(agents.folder, 'fake'))).toContain('HEAD')
    expect(await readdir(trap)).toEqual([])
  },
)

/** Its sandbox shows no folder that it isn’t told of. */
it('lets Codex read the history of a linked working tree, and of no other repository that a folder claims', async () => {
  const store = await repository('..', 'origin')
  execFileSync('git', ['-C', path.dirname(store), 'worktree', 'add', '-q', path.join(agents.folder, 'tree')])
  const claims = path.join(agents.folder, 'claims')
  await mkdir(path.join(claims, 'fake'), { recursive: true })
  await writeFile(path.join(claims, '.git'), 'gitdir: fake\n')
  await writeFile(path.join(claims, 'fake/commondir'), store)
  await writeFile(path.join(claims, 'fake/gitdir'), path.join(claims, '.git'))
  expect(await linkedHistory(claims)).toBeNull()
  agents.model.on('Look back', { run: 'git log --format=%s' })
  const { ended } = playTurn(agents, 'codex', {
    say: 'Look back',
    folder: path.join(agents.folder, 'tree'),
    answer: () => ({ decision: 'allow' }),
  })
  expect(await ended).toEqual({ kind: 'completed' })
  expect(agents.model.heard.at(-1)?.results[0]).toContain('Start')
})
