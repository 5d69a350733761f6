import { execFileSync } from 'node:child_process'
import { chmod, mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { bytesAsRead, LONGEST_ANSWER } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { z } from 'zod'
import { whileSwapped } from '../testing/while-swapped.ts'
import { gitRootsOf, isRepoRow, resolveRepo } from './repositories.ts'
import {
  listRepositories,
  listRepositoryFiles,
  type RepositoryTool,
  readRepositoryFile,
  searchRepository,
} from './repository-tools.ts'

let top: string
const FILES: Record<string, string> = {
  'shop/src/cart.ts': 'export const total = 1\n// the founder’s total\n',
  'shop/src/credentials.ts': 'export const total = 2\r\n',
  'shop/.env': 'total=secret\n',
  'shop/.env.example': 'total=\n',
  'shop/config/secrets.yml': 'total: secret\n',
  'shop/config/secrets.js': 'total = "secret"\n',
  'shop/deploy.pem': 'total secret\n',
  'shop/dist/cart.js': 'total\n',
  'shop/.gitignore': 'dist\n',
  'many/web/index.ts': 'total\n',
  'many/api/server.ts': 'total\n',
  'many/notes.txt': 'total\n',
  'outside.txt': 'total outside\n',
}

beforeAll(async () => {
  top = await mkdtemp(path.join(os.tmpdir(), 'repositories-'))
  for (const [file, text] of Object.entries(FILES)) {
    await mkdir(path.dirname(path.join(top, file)), { recursive: true })
    await writeFile(path.join(top, file), text)
  }
  await symlink('../outside.txt', path.join(top, 'shop/way-out.txt'))
  await symlink('..', path.join(top, 'shop/up'))
  await symlink('.env', path.join(top, 'shop/plain.txt'))
  for (const root of ['shop', 'many/web', 'many/api'])
    execFileSync('git', ['init', '-q', path.join(top, root)])
})
afterAll(() => rm(top, { recursive: true }))

const context = (...names: string[]) => ({
  workspaceId: '',
  ownerId: '',
  repositories: names.map(name => ({ id: name, fullName: `ada/${name}`, localPath: path.join(top, name) })),
})
const use = (tool: RepositoryTool, args: object, names = ['shop']) =>
  tool.handler(z.object(tool.argsShape).parse(args), context(...names))

it('finds the git repositories of a folder', async () => {
  expect(await gitRootsOf(path.join(top, 'shop'))).toEqual([{ root: path.join(top, 'shop') }])
  expect(await gitRootsOf(path.join(top, 'shop/src'))).toEqual([{ root: path.join(top, 'shop/src') }])
  expect(await gitRootsOf(path.join(top, 'many'))).toEqual([
    { root: path.join(top, 'many/api'), label: 'api' },
    { root: path.join(top, 'many/web'), label: 'web' },
  ])
})

it.each([
  ['ada/shop', 'shop'],
  ['Ada/Shop', 'shop'],
  [undefined, undefined],
  ['ada/other', undefined],
])('takes %s for %s', (name, id) => {
  const row = resolveRepo(context('shop', 'many'), name)
  expect(isRepoRow(row) ? row.id : undefined).toBe(id)
  expect(isRepoRow(resolveRepo(context('shop')))).toBe(true)
})

it('tells two of one name apart by their folders', async () => {
  const repositories = ['shop', 'many/web', 'many/api'].map(folder => ({
    id: folder,
    fullName: folder === 'shop' ? 'shop' : 'web',
    localPath: path.join(top, folder),
  }))
  const here = { workspaceId: '', ownerId: '', repositories }
  const listed = (await listRepositories.handler({}, here)).repositories as { name: string }[]
  const found = listed.map(({ name }) => resolveRepo(here, name))
  expect(found.map(row => isRepoRow(row) && row.id)).toEqual(['shop', 'many/web', 'many/api'])
  expect(resolveRepo(here, 'web')).toEqual({ error: expect.stringContaining(path.join(top, 'many/api')) })
})

it('lists, reads and searches', async () => {
  expect(await use(listRepositories, {}, ['shop', 'many'])).toEqual({
    repositories: [
      { name: 'ada/shop', sourceRoots: [] },
      { name: 'ada/many', sourceRoots: ['api', 'web'] },
    ],
  })
  const { files } = await use(listRepositoryFiles, {})
  expect(files).toEqual(
    expect.arrayContaining(['.env.example', '.gitignore', 'src/cart.ts', 'src/credentials.ts']),
  )
  expect(files).not.toEqual(expect.arrayContaining([expect.stringMatching(/dist|secret|pem|env$/)]))
  expect(await use(listRepositoryFiles, { path: 'src' })).toMatchObject({
    files: ['src/cart.ts', 'src/credentials.ts'],
  })
  expect(await use(listRepositoryFiles, {}, ['many'])).toMatchObject({
    files: ['api/server.ts', 'web/index.ts'],
  })
  expect(await use(readRepositoryFile, { path: 'src/cart.ts', startLine: 2, lineCount: 1 })).toMatchObject({
    content: '// the founder’s total',
    totalLines: 3,
  })
  expect(await use(searchRepository, { query: 'TOTAL', ignoreCase: true, path: 'src' })).toMatchObject({
    matches: [
      { path: 'src/cart.ts', line: 1, text: 'export const total = 1' },
      { path: 'src/cart.ts', line: 2, text: '// the founder’s total' },
      { path: 'src/credentials.ts', line: 1, text: 'export const total = 2\r' },
    ],
  })
  expect(await use(searchRepository, { query: 'to.al', regex: true, path: 'web' }, ['many'])).toMatchObject({
    matches: [{ path: 'web/index.ts', line: 1 }],
  })
  expect(await use(searchRepository, { query: 'nowhere' })).toMatchObject({ matches: [] })
})

it('lists and searches a folder without git, but not what is installed, hidden or ignored there', async () => {
  for (const [file, text] of Object.entries({
    'src/tea.ts': 'total',
    'node_modules/tea/index.js': 'total',
    '.old/tea.ts': 'total',
    'drafts/tea.ts': 'total',
    '.gitignore': 'drafts',
  })) {
    await mkdir(path.dirname(path.join(top, 'plain', file)), { recursive: true })
    await writeFile(path.join(top, 'plain', file), text)
  }
  expect(await use(listRepositoryFiles, {}, ['plain'])).toMatchObject({ files: ['.gitignore', 'src/tea.ts'] })
  expect(await use(searchRepository, { query: 'total' }, ['plain'])).toMatchObject({
    matches: [{ path: 'src/tea.ts', line: 1 }],
  })
})

it('answers no more than an agent tool hands on whole, and says where it goes on', async () => {
  const lines = Array.from({ length: 1900 }, (_, line) => `// ${line}: причал, "сухой"`)
  await writeFile(path.join(top, 'shop/src/long.ts'), lines.join('\n'))
  const read: string[] = []
  for (let startLine: number | undefined = 1; startLine; ) {
    const answer = await use(readRepositoryFile, { path: 'src/long.ts', startLine })
    expect(bytesAsRead(answer)).toBeLessThanOrEqual(LONGEST_ANSWER)
    read.push(answer.content as string)
    startLine = answer.nextLine as number | undefined
  }
  expect(read.join('\n') === lines.join('\n')).toBe(true)
  const found = await use(searchRepository, { query: 'причал', path: 'src/long.ts' })
  expect(bytesAsRead(found)).toBeLessThanOrEqual(LONGEST_ANSWER)
  await rm(path.join(top, 'shop/src/long.ts'))
})

describe('keeps closed', () => {
  it.each([
    '../outside.txt',
    '/etc/hostname',
    'way-out.txt',
    'up/outside.txt',
    '.env',
    'plain.txt',
    'src/../.env',
    'config/secrets.yml',
    'config/secrets.js',
    'deploy.pem',
    '.git/config',
    'src',
    'missing.ts',
  ])('%s', async file => {
    await expect(use(readRepositoryFile, { path: file })).rejects.toThrow(/repository|secrets|not a file/)
  })

  it('secrets and everything outside, to searches too', async () => {
    const found = JSON.stringify(await use(searchRepository, { query: 'total' }))
    expect(found).toContain('src/cart.ts')
    expect(found).not.toMatch(/secret|outside/)
    await expect(use(searchRepository, { query: 'total', path: 'up' })).rejects.toThrow('leads out')
  })

  it.each([
    ['read', () => use(readRepositoryFile, { path: 'notes/plan.md' }), 'total mine'],
    ['searched', () => use(searchRepository, { query: 'total' }), 'src/cart.ts'],
  ])('what lies behind a folder that is swapped for a link while it is %s', async (_, look, always) => {
    for (const [folder, text] of [
      ['shop/notes', 'total mine'],
      ['private', 'total outside'],
    ] as const) {
      await mkdir(path.join(top, folder), { recursive: true })
      await writeFile(path.join(top, folder, 'plan.md'), text)
    }
    let done = 0
    await whileSwapped(path.join(top, 'shop/notes'), path.join(top, 'private'), async () => {
      const answer = JSON.stringify(await look().catch(() => null))
      if (answer.includes(always)) done++
      expect(answer).not.toContain('total outside')
    })
    expect(done).toBeGreaterThan(0)
  })

  it('what the repository’s own settings would start', async () => {
    const trap = path.join(top, 'trap.sh')
    await writeFile(trap, `#!/bin/sh\ntouch ${top}/sprung\n`)
    await chmod(trap, 0o755)
    execFileSync('git', ['-C', path.join(top, 'shop'), 'config', 'core.fsmonitor', trap])
    await use(listRepositoryFiles, {})
    await use(searchRepository, { query: 'total' })
    expect(() => execFileSync('ls', [path.join(top, 'sprung')], { stdio: 'ignore' })).toThrow()
  })
})
