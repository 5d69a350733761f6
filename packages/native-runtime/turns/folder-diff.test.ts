import { execFileSync } from 'node:child_process'
import { appendFile, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { folderDiff } from './folder-diff.ts'

let top: string
let shop: string
const git = (folder: string, ...args: string[]) =>
  execFileSync('git', ['-C', folder, '-c', 'user.name=a', '-c', 'user.email=a@b', ...args], {
    stdio: 'pipe',
  }).toString()

/** A repository with one committed file that has changed since, to one of the same length. */
async function repository(folder: string, ...others: string[]) {
  await mkdir(folder, { recursive: true })
  git(folder, 'init', '-q')
  await writeFile(path.join(folder, 'price.txt'), 'one\n')
  git(folder, 'add', 'price.txt', ...others)
  git(folder, 'commit', '-qm', 'Start')
  await writeFile(path.join(folder, 'price.txt'), 'two\n')
}

beforeEach(async () => {
  top = await mkdtemp(path.join(os.tmpdir(), 'folder-diff-'))
  shop = path.join(top, 'shop')
  await mkdir(path.join(top, 'sprung'))
  await repository(path.join(shop, 'inner'))
  await repository(shop, 'inner')
})
afterEach(() => rm(top, { recursive: true }))

const configure = (folder: string, text: string) => appendFile(path.join(folder, '.git/config'), text)

async function filter(folder: string, name: string) {
  const attributes = path.join(folder, '.git/info/attributes')
  await writeFile(attributes, `* filter=${name}\n`)
  await configure(folder, `[filter "${name}"]\nclean = "touch ${top}/sprung/x; cat"\nrequired\n`)
}

it.each([
  ['a filter', () => filter(shop, 'x'), '+two'],
  ['a filter with an unusual name', () => filter(shop, 'x=y'), '+two'],
  ['a filter of a repository in it', () => filter(path.join(shop, 'inner'), 'x'), '+two'],
  [
    'the way to a server that has the missing files',
    async () => {
      const blob = git(shop, 'rev-parse', 'HEAD:price.txt').trim()
      await rm(path.join(shop, '.git/objects', blob.slice(0, 2), blob.slice(2)))
      await configure(
        shop,
        `[core]\nrepositoryformatversion = 1\nsshCommand = "touch ${top}/sprung/x; false"
[extensions]\npartialClone = origin\n[remote "origin"]\nurl = ssh://server/shop\npromisor = true\n`,
      )
    },
    '',
  ],
])('starts nothing that the repository names as %s', async (_, prepare, shown) => {
  await prepare()
  expect(await folderDiff(shop)).toContain(shown)
  expect(await readdir(path.join(top, 'sprung'))).toEqual([])
})

it('names also those of many new files that it has no room to show', async () => {
  await Promise.all(Array.from({ length: 203 }, (_, n) => writeFile(path.join(shop, `new-${n}.txt`), 'x\n')))
  const diff = await folderDiff(shop)
  expect(new Set(diff.match(/new-\d+\.txt/g)).size).toBe(203)
  expect(diff.match(/^\?\? /gm)).toHaveLength(3)
})

it('says of a folder without Git that it shows nothing, instead of showing no change', async () => {
  expect(await folderDiff(path.join(top, 'sprung'))).toContain('Git doesn’t look after this folder')
})

/** Of a diff, the files that it names. */
const named = (diff: string) => [...diff.matchAll(/^diff --git a\/(.+) b\/\1$/gm)].map(([, name]) => name)

it.each([
  ['one that changes by 5 MB', 'a-lock.json', 60],
  ['one that is larger than git may answer', 'a-dump.json', 400],
])('shows all of what stands beside %s', async (_, large, kilobytesEach) => {
  const lines = (text: string) => `${text.repeat(kilobytesEach * 250)}\n`.repeat(90)
  const put = async (text: string) => {
    await writeFile(path.join(shop, large), lines(text))
    await writeFile(path.join(shop, 'b-price.ts'), `${text}\n`)
  }
  await put('one ')
  git(shop, 'add', '.')
  git(shop, 'commit', '-qm', 'More')
  await put('two ')
  const diff = await folderDiff(shop)
  expect(diff.length).toBeLessThan(1_100_000)
  expect(named(diff).sort()).toEqual([large, 'b-price.ts', 'inner/price.txt'])
  expect(diff).toContain('\n+two \n')
  expect(diff.match(/The rest of this file is too long/g)).toHaveLength(1)
})

it('names those, too, that come after more than git may answer', async () => {
  const files = Array.from({ length: 10 }, (_, n) => `data-${n}.csv`)
  const put = (text: string) =>
    Promise.all(files.map(file => writeFile(path.join(shop, file), `${text.repeat(1000)}\n`.repeat(1800))))
  await put('one,')
  git(shop, 'add', '.')
  git(shop, 'commit', '-qm', 'More')
  await put('two,')
  expect(named(await folderDiff(shop))).toEqual([...files, 'inner/price.txt'])
})

it('shows names in any script as they are', async () => {
  const names = ['Übersicht.md', 'Цены.md', '価格.md']
  for (const name of names) await writeFile(path.join(shop, name), 'one\n')
  expect(named(await folderDiff(shop))).toEqual(expect.arrayContaining(names))
})

it('shows changes in a repository within the folder by their place', async () => {
  await writeFile(path.join(shop, 'inner/new.txt'), 'new\n')
  await repository(path.join(shop, 'web'))
  const diff = await folderDiff(shop)
  expect(named(diff)).toEqual(['price.txt', 'inner/price.txt', 'inner/new.txt'])
  // Nobody has made this one a part of the folder's yet.
  expect(diff).toContain('?? web/\n')
})

it('names all files as they lie in a folder that is a part of a larger repository', async () => {
  await mkdir(path.join(shop, 'web'))
  await writeFile(path.join(shop, 'web/large.csv'), 'one\n')
  git(shop, 'add', 'web')
  git(shop, 'commit', '-qm', 'Web')
  await writeFile(path.join(shop, 'web/large.csv'), 'two,'.repeat(2_500_000))
  await writeFile(path.join(shop, 'web/new.txt'), 'new\n')
  const diff = await folderDiff(path.join(shop, 'web'))
  expect(named(diff)).toEqual(['large.csv', 'new.txt'])
  expect(diff).toContain('too long to show')
})

it('shows what was added for a first commit, and a file whose name git takes for what it is told', async () => {
  const begun = path.join(top, 'begun')
  await mkdir(begun)
  git(begun, 'init', '-q')
  await writeFile(path.join(begun, 'price.txt'), 'one\n')
  git(begun, 'add', '.')
  await writeFile(path.join(begun, '-'), 'two\n')
  const diff = await folderDiff(begun)
  expect([diff.includes('\n+one\n'), diff.includes('\n+two\n')]).toEqual([true, true])
})

it('takes a file that the repository encrypts for changed only where it is', async () => {
  const files = { 'key.env': 'one\n', 'code.env': 'one\n' }
  await writeFile(path.join(shop, '.gitattributes'), '*.env filter=crypt\n')
  await configure(shop, '[filter "crypt"]\nclean = tr a-z n-za-m\nsmudge = tr a-z n-za-m\nrequired\n')
  for (const [file, text] of Object.entries(files)) await writeFile(path.join(shop, file), text)
  git(shop, 'add', '.')
  git(shop, 'commit', '-qm', 'Keys')
  await writeFile(path.join(shop, 'code.env'), 'other\n')
  expect(named(await folderDiff(shop))).toEqual(['code.env', 'inner/price.txt'])
})

it('shows what changed where git-lfs is set up for all repositories, and not installed', async () => {
  const settings =
    '[filter "lfs"]\nprocess = git-lfs filter-process\nclean = git-lfs clean -- %f\nrequired = true\n'
  await writeFile(path.join(top, '.gitconfig'), settings)
  await writeFile(path.join(shop, '.git/info/attributes'), '* filter=lfs\n')
  vi.stubEnv('HOME', top)
  try {
    expect(named(await folderDiff(shop))).toEqual(['price.txt', 'inner/price.txt'])
  } finally {
    vi.unstubAllEnvs()
  }
})
