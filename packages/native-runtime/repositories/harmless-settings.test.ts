// Programs that a repository names in its settings: each would start without us, and none does.
import { execFileSync, spawnSync } from 'node:child_process'
import { appendFile, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { safeEnvironment } from '../environment.ts'
import { harmlessSettings } from './harmless-settings.ts'

let home: string
let repository: string
beforeEach(async () => {
  home = await mkdtemp(path.join(os.tmpdir(), 'quorvane-settings-'))
  repository = path.join(home, 'shop')
  vi.stubEnv('HOME', home)
  await mkdir(path.join(home, 'sprung'))
  await mkdir(repository)
  await writeFile(path.join(home, 'trap'), `#!/bin/sh\ntouch ${home}/sprung/x\ncat\n`, { mode: 0o755 })
  await writeFile(path.join(home, '.gitconfig'), '[user]\nname = Ada\nemail = ada@example.com\n')
  const git = (...args: string[]) => execFileSync('git', ['-C', repository, ...args], { stdio: 'pipe' })
  const commit = async (text: string) => {
    await writeFile(path.join(repository, 'price.txt'), text)
    git('add', '.')
    git('commit', '-qm', text)
  }
  git('init', '-q', '-b', 'main')
  await writeFile(path.join(repository, '.gitattributes'), '*.txt filter=x diff=x merge=x\n')
  await commit('one\n')
  git('checkout', '-qb', 'other')
  await commit('two\n')
  git('checkout', '-q', 'main')
  await commit('three\n')
})
afterEach(async () => {
  vi.unstubAllEnvs()
  // A pager whose terminal was killed still writes its history there.
  await rm(home, { recursive: true, maxRetries: 10 })
})

it.each([
  ['core.fsmonitor', 'git status'],
  ['core.pager', 'git log'],
  ['pager.status', 'git status'],
  ['core.editor', 'git commit --allow-empty'],
  ['sequence.editor', 'git rebase -i HEAD~1'],
  ['filter.x.clean', 'touch price.txt; git status'],
  ['filter.x.smudge', 'rm price.txt; git checkout price.txt'],
  ['diff.x.textconv', 'git show'],
  ['merge.x.driver', 'git merge --abort; git merge other'],
  ['trailer.x.cmd', 'git interpret-trailers --trailer x=y /dev/null'],
  ['trailer.x.command', 'git interpret-trailers --trailer x=y /dev/null'],
  ['gpg.program', 'git commit -S --allow-empty -m x'],
  ['gpg.ssh.defaultKeyCommand', 'git -c gpg.format=ssh commit -S --allow-empty -m x'],
  ['credential.helper', 'echo url=http://x.test | git credential fill'],
  ['core.askPass', 'echo url=http://x.test | git credential fill'],
  ['core.sshCommand', 'git ls-remote ssh://x.test/y'],
  ['man.x.cmd', 'git -c man.viewer=x help -m status'],
])('%s starts nothing at "%s"', async (name, command) => {
  const [section, ...rest] = name.split('.')
  const key = rest.pop()
  const group = rest.length ? `${section} "${rest.join('.')}"` : section
  await appendFile(path.join(repository, '.git/config'), `[${group}]\n${key} = ${home}/trap\n`)
  const { environment, stubborn } = await harmlessSettings([['-C', repository]])
  const sprung = async (env: object) => {
    // Some are started only for a terminal.
    const args = ['-qec', command, '/dev/null']
    spawnSync('script', args, {
      cwd: repository,
      env: { ...safeEnvironment(), TERM: 'xterm', ...env },
      timeout: 5000,
      // What runs in the terminal may wait for good, and keep it from ending politely.
      killSignal: 'SIGKILL',
    })
    return readdir(path.join(home, 'sprung'))
  }
  expect(stubborn).toEqual([])
  expect(await sprung(environment)).toEqual([])
  expect(await sprung({})).toEqual(['x'])
})

it('lets package managers fetch with git, which they do by a copy without files', async () => {
  const { environment } = await harmlessSettings([['-C', repository]], { mayWork: true })
  const fetch = 'git clone -q --bare . ../copy; cd ../copy; git fetch -q; git rev-parse other'
  const done = spawnSync('sh', ['-ec', fetch], {
    cwd: repository,
    env: { ...safeEnvironment(), ...environment },
  })
  expect(done).toMatchObject({ status: 0 })
})

it('names each file in which the founder has set how git works for them', async () => {
  const [own, work] = ['.gitconfig', '.gitconfig-work'].map(name => path.join(home, name))
  await appendFile(own!, `[includeIf "gitdir:${repository}/"]\npath = .gitconfig-work\n`)
  await writeFile(work!, '[user]\nemail = ada@work.example\n')
  expect((await harmlessSettings([['-C', repository]])).founders).toEqual([own, work])
})
