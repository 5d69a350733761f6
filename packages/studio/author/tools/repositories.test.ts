import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import * as runtime from '@quorvane/native-runtime'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../../workspace/testing/project.ts'
import { copyStudioRepositoryAsset } from './repository-asset.ts'
import { createStudioRepositoryTools } from './repository-tools.ts'

const git = (folder: string, ...args: string[]) => execFileSync('git', ['-C', folder, ...args])

/** A folder of two repositories, and a single one. */
function registered() {
  const both = temporaryFolder()
  const single = temporaryFolder()
  const files = { 'src/logo.svg': '<svg/>', 'new.svg': '<svg/>', 'node_modules/font/a.woff2': 'font' }
  for (const folder of [path.join(both, 'web'), single]) {
    writeFiles(folder, files)
    git(folder, 'init', '-q')
    git(folder, 'add', 'src')
  }
  return [
    { id: 'cb-1', fullName: 'Both', localPath: both },
    { id: 'cb-2', fullName: 'Single', localPath: single },
  ]
}

test('copies tracked assets and those of dependencies, byte for byte', async () => {
  const rows = registered()
  const tree = temporaryFolder()
  const copy = (repo: string, source: string, destination: string) =>
    copyStudioRepositoryAsset(runtime, () => rows, tree, { repo, path: source, destination })
  expect(await copy('Both', 'web/src/logo.svg', 'assets/brand/logo.svg')).toEqual({
    repository: 'Both',
    sourcePath: 'web/src/logo.svg',
    path: 'assets/brand/logo.svg',
    bytes: 6,
    sha256: 'd4dc56669143034f31aa309635d4113d9ad76a02b1739da22c965ed2049be9e6',
  })
  expect(readFileSync(path.join(tree, 'assets/brand/logo.svg'), 'utf8')).toBe('<svg/>')
  expect(await copy('Single', 'node_modules/font/a.woff2', 'assets/a.woff2')).toMatchObject({ bytes: 4 })
})

test.each<string[]>([
  ['Single', 'src/logo.svg', 'assets/logo.png', 'Copy assets under assets/ using the source file extension'],
  ['Single', 'src/logo.svg', 'lib/logo.svg', 'Copy assets under assets/ using the source file extension'],
  ['Single', 'new.svg', 'assets/new.svg', 'Asset must be tracked or belong to an installed dependency'],
  ['Both', 'src/logo.svg', 'assets/logo.svg', 'Asset path must identify a registered repository source root'],
  ['Other', 'src/logo.svg', 'assets/logo.svg', 'Choose an available registered repository'],
  ...['.git/a.svg', 'a/../b.svg', '/a.svg', 'Secrets/a.svg', 'credentials.d/a.svg', 'a.svg/', 'a.env'].map(
    source => ['Single', source, 'assets/a.svg', 'Use a relative image or font path'],
  ),
])('refuses to copy from %s %s to %s', async (repo = '', source = '', destination = '', message = '') => {
  const rows = registered()
  const asset = { repo, path: source, destination }
  await expect(copyStudioRepositoryAsset(runtime, () => rows, temporaryFolder(), asset)).rejects.toThrow(
    message,
  )
})

test('starts nothing that the repository names', async () => {
  const rows = registered()
  const sprung = path.join(temporaryFolder(), 'sprung')
  git(rows[1]!.localPath, 'config', 'core.fsmonitor', `touch ${sprung}; false`)
  const asset = { repo: 'Single', path: 'src/logo.svg', destination: 'assets/logo.svg' }
  await copyStudioRepositoryAsset(runtime, () => rows, temporaryFolder(), asset)
  expect(existsSync(sprung)).toBe(false)
})

test('copies nothing from a repository that was taken away meanwhile', async () => {
  const rows = registered()
  const tree = temporaryFolder()
  const repositories = () => rows.splice(0)
  const asset = { repo: 'Single', path: 'src/logo.svg', destination: 'assets/logo.svg' }
  await expect(copyStudioRepositoryAsset(runtime, repositories, tree, asset)).rejects.toThrow(
    'Repository is no longer registered for this workspace',
  )
  expect(existsSync(path.join(tree, 'assets'))).toBe(false)
})

test('reads what is registered at that moment', async () => {
  const rows = registered()
  const tools = createStudioRepositoryTools(runtime, () => rows)
  expect(tools.map(({ name, readOnly }) => [name, readOnly])).toEqual([
    ['list_repositories', true],
    ['list_repository_files', true],
    ['read_repository_file', true],
    ['search_repository', true],
  ])
  const read = () => tools[2]!.invoke({ repo: 'Single', path: 'src/logo.svg' })
  expect(await read()).toMatchObject({ content: '<svg/>' })
  rmSync(rows.pop()!.localPath, { recursive: true })
  await expect(read()).rejects.toThrow()
})
