import { execFileSync } from 'node:child_process'
import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { listVersions } from '../pages/page-history.ts'
import { WorkspaceStore } from '../store/workspace-store.ts'
import { newProject, screen } from '../testing/project.ts'
import { workspaceChangesSinceHead } from './commit.ts'
import { fitPageDocuments } from './documents.ts'
import {
  listWorkspaceCheckpoints,
  readAcceptedWorkspaceFile,
  readAcceptedWorkspaceFiles,
  readAcceptedWorkspacePageDocument,
  readAcceptedWorkspaceProjections,
  validateWorkspaceCheckpoint,
} from './reads.ts'
import { assertCheckpoint, type WorkspaceCheckpoint } from './record.ts'
import { restoreWorkspaceCheckpoint } from './restore.ts'

test('writes a checkpoint in the form that later releases read', () => {
  const { store, id, commit } = newProject({ 'screens/Home.tsx': 'abc', 'empty.txt': '' })
  const { at } = commit([screen('Home')], { pageDocuments: { 'board:home': '<main>' } })
  expect(readFileSync(store.checkpointPath(id, 'versions', '0001.json'), 'utf8')).toBe(`{
  "n": 1,
  "at": "${at}",
  "instruction": "Design a shop",
  "receipt": "Done",
  "reviewStatus": "passed",
  "setManifest": {
    "frameOrder": [
      "screen-home"
    ],
    "screens": [
      {
        "id": "screen-home",
        "name": "Home",
        "sourcePath": "screens/Home.tsx",
        "x": 0,
        "y": 0,
        "width": 390,
        "height": 844
      }
    ],
    "reviewStatus": "passed"
  },
  "files": {
    "empty.txt": {
      "sha256": "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855",
      "bytes": 0
    },
    "screens/Home.tsx": {
      "sha256": "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad",
      "bytes": 3
    }
  },
  "projections": {
    "screen-home": {
      "sha256": "3a78695388b38b5cceefaf6796b0137877514593543b91af2752d5a17e3d736c",
      "bytes": 4
    }
  },
  "pages": {
    "board:home": {
      "sha256": "7f5307317b3f315cb4181e6837810394d52c46ca09425180abbbdcbcaacfc85f",
      "bytes": 6
    }
  }
}
`)
  const blob = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'
  expect(readFileSync(store.checkpointPath(id, 'blobs', blob), 'utf8')).toBe('abc')
  expect(readFileSync(store.projectionPath(id, 'screen-home', 'document.html'), 'utf8')).toBe('Home')
})

test('reads the accepted checkpoint back, and has little to say without one', () => {
  const { store, id, commit } = newProject({ 'a.txt': 'ä' })
  expect(readAcceptedWorkspaceProjections(store, id).size).toBe(0)
  expect(readAcceptedWorkspacePageDocument(store, id, 'board:home')).toBeUndefined()
  expect(() => readAcceptedWorkspaceFiles(store, id)).toThrow('Workspace project has no accepted checkpoint')
  commit([screen('Home')], { pageDocuments: { 'board:home:dark': 'ö' } })
  expect([...readAcceptedWorkspaceFiles(store, id)]).toEqual([['a.txt', Buffer.from('ä')]])
  expect([...readAcceptedWorkspaceProjections(store, id)]).toEqual([['screen-home', 'Home']])
  expect(readAcceptedWorkspacePageDocument(store, id, 'board:home:dark')).toBe('ö')
  expect(() => readAcceptedWorkspaceFile(store, id, 'b.txt')).toThrow('Workspace accepted file is missing')
  expect(() => listWorkspaceCheckpoints(store, 'set-none')).toThrow('Workspace set not found')
})

test('goes back to a checkpoint whole, and forward by a new number', () => {
  const { store, id, commit, write, read, files } = newProject()
  for (let n = 1; n <= 5; n++) {
    write({ 'a.txt': `${n}`, [`only-${n}.txt`]: 'x' })
    commit([screen('Home', { name: `Home ${n}` })])
  }
  store.beginDraft(id, 'Sixth')
  write({
    'a.txt': 'unsaved',
    '.design-canvas.state.json': '{"zoom":1}',
    'node_modules/a.js': '',
    '.env': '',
  })
  restoreWorkspaceCheckpoint(store, id, 3)
  expect(files()).toEqual(['.design-canvas.state.json', 'a.txt', 'only-1.txt', 'only-2.txt', 'only-3.txt'])
  expect([read('a.txt'), read('.design-canvas.state.json')]).toEqual(['3', '{"zoom":1}'])
  expect(store.readSet(id)).toMatchObject({ headCheckpoint: 3, draft: null, screens: [{ name: 'Home 3' }] })
  expect(workspaceChangesSinceHead(store, id)).toEqual([])

  write({ 'a.txt': 'edited' })
  rmSync(join(store.workspacePath(id), 'only-2.txt'))
  expect(workspaceChangesSinceHead(store, id)).toEqual(['a.txt', 'only-2.txt'])
  expect(commit([screen('Home')]).n).toBe(6)
  expect(listWorkspaceCheckpoints(store, id).map(({ n }) => n)).toEqual([1, 2, 3, 4, 5, 6])
  expect(() => restoreWorkspaceCheckpoint(store, id, 9)).toThrow('Workspace checkpoint not found')
})

test('an edit after a restore reaches no other tree or blob', () => {
  const { store, id, commit, write, read } = newProject({ 'a.txt': 'one', 'b.txt': 'same' })
  commit()
  write({ 'a.txt': 'two' })
  commit()
  restoreWorkspaceCheckpoint(store, id, 1)
  write({ 'b.txt': 'edited in place' })
  restoreWorkspaceCheckpoint(store, id, 2)
  expect([read('a.txt'), read('b.txt')]).toEqual(['two', 'same'])
})

const home = screen('Home')
test.each<[string, Parameters<ReturnType<typeof newProject>['commit']>]>([
  ['Invalid or duplicate workspace screen id', [[home, home]]],
  ['Invalid or duplicate workspace screen id', [[{ ...home, id: 'home' }]]],
  ['Projection documents must exactly match screens', [[home], { projectionDocuments: {} }]],
  ['Projection documents must exactly match screens', [[], { projectionDocuments: { 'screen-x': '' } }]],
  [
    'Checkpoint file exceeds 10 MiB',
    [[home], { projectionDocuments: { 'screen-home': 'x'.repeat(11 << 20) } }],
  ],
  ['Invalid page document key', [[], { pageDocuments: { 'page:home': '' } }]],
  ['Invalid page document key', [[], { pageDocuments: { 'board:home:light': '' } }]],
  ['Invalid checkpoint source path', [[], { sourceDocuments: { '../a': Buffer.from('') } }]],
  ['Checkpoint source document must be a buffer', [[], { sourceDocuments: { a: 'text' as never } }]],
  [
    'Checkpoint source file exceeds its size limit',
    [[], { sourceDocuments: { 'a.md': Buffer.alloc(11 << 20) } }],
  ],
  // Published, these would make every later reading of the project fail.
  ['Invalid workspace checkpoint: 0001.json', [[{ ...home, x: Number.NaN }]]],
  ['Invalid workspace set', [[{ ...home, page: { id: 'home' } as never }]]],
])('refuses a commit with the sentence "%s" and leaves the project readable', (refusal, parameters) => {
  const { store, id, commit } = newProject({ 'a.txt': 'a' })
  expect(() => commit(...parameters)).toThrow(new Error(refusal))
  expect(store.readSet(id)!.headCheckpoint).toBeNull()
  expect(commit().n).toBe(1)
})

test('keeps as many page documents as fit, smallest first', () => {
  const file = (path: string, bytes: number) => ({
    path,
    bytes,
    read: () => ({ bytes: Buffer.alloc(0), sha256: '' }),
  })
  const kept = (budget: number) =>
    fitPageDocuments([file('five', 5), file('three', 3), file('huge', 12 << 20)], budget).map(
      ({ path }) => path,
    )
  expect([kept(6), kept(8), kept(1 << 30)]).toEqual([['three'], ['three', 'five'], ['three', 'five']])
})

test('a commit that can not be published leaves the draft for a retry', () => {
  const { store, id, commit } = newProject({ 'a.txt': 'a' })
  store.beginDraft(id, 'Blue')
  const blobs = store.checkpointPath(id, 'blobs')
  renameSync(blobs, `${blobs}-away`)
  expect(() => commit()).toThrow()
  expect(store.readSet(id)!.draft).toMatchObject({
    status: 'recoverable',
    lastErrorStage: 'checkpoint_publish',
  })
  renameSync(`${blobs}-away`, blobs)
  expect(commit().n).toBe(1)
  expect(store.readSet(id)!.draft).toBeNull()
})

test('reads version files only, and names the bad one', () => {
  const { store, id, commit } = newProject()
  const versions = (name: string) => store.checkpointPath(id, 'versions', name)
  const record = commit()
  const put = (name: string, value: object) => writeFileSync(versions(name), JSON.stringify(value))
  put('0010.json', { ...record, n: 10 })
  put('0002.json.5f0c.tmp', {})
  put('notes.txt', {})
  expect(listWorkspaceCheckpoints(store, id).map(({ n }) => n)).toEqual([1, 10])
  put('0003.json', { ...record, n: 4 })
  expect(() => listWorkspaceCheckpoints(store, id)).toThrow('Invalid workspace checkpoint: 0003.json')
  expect(readAcceptedWorkspaceFiles(store, id).size).toBe(0)
  expect(restoreWorkspaceCheckpoint(store, id, 10).n).toBe(10)
})

test('new work goes on beside a damaged old version, which is kept and named', () => {
  const { store, id, commit } = newProject()
  for (const document of ['A', 'B', 'C']) commit([home], { projectionDocuments: { 'screen-home': document } })
  const versions = (name: string) => store.checkpointPath(id, 'versions', name)
  writeFileSync(versions('0002.json'), '{"n": 2')
  writeFileSync(versions('0009.json'), '')
  expect(commit([home]).n).toBe(10)
  expect(listVersions(store, id, home.id).map(({ n, unreadable = false }) => [n, unreadable])).toEqual([
    [1, false],
    [2, true],
    [3, false],
    [9, true],
    [10, false],
  ])
  expect(readFileSync(versions('0002.json'), 'utf8')).toBe('{"n": 2')
  expect(() => restoreWorkspaceCheckpoint(store, id, 2)).toThrow('Invalid workspace checkpoint: 0002.json')
})

const blob = { sha256: 'a'.repeat(64), bytes: 20 << 20 }
const valid: WorkspaceCheckpoint = {
  n: 1,
  at: '',
  instruction: '',
  receipt: '',
  reviewStatus: 'passed',
  setManifest: { frameOrder: ['screen-home'], screens: [home], reviewStatus: 'passed' },
  files: { 'clip.MOV': blob },
  projections: { 'screen-home': { ...blob, bytes: 0 } },
}
const BAD = 'Invalid workspace checkpoint: 0001.json'
test.each<[string, Partial<WorkspaceCheckpoint>]>([
  [BAD, { reviewStatus: 'unreviewed' }],
  [BAD, { files: { 'notes.txt': blob } }],
  [BAD, { files: { 'clip.mov': { ...blob, bytes: 40 << 20 } } }],
  [BAD, { files: { 'clip.mov': { ...blob, sha256: 'A'.repeat(64) } } }],
  ['Invalid checkpoint source path', { files: { 'a//b.mov': blob } }],
  ['Invalid workspace checkpoint screen manifest', { setManifest: { ...valid.setManifest, frameOrder: [] } }],
  ['Invalid workspace checkpoint projections', { projections: {} }],
  ['Invalid workspace checkpoint page documents', { pages: { 'board:Home': { ...blob, bytes: 1 } } }],
  [
    'Workspace checkpoint exceeds 1 GiB',
    { files: Object.fromEntries(Array.from({ length: 60 }, (_, index) => [`${index}.mov`, blob])) },
  ],
])('says "%s" about a record with %j', (refusal, change) => {
  expect(() => assertCheckpoint(valid, '0001.json')).not.toThrow()
  expect(() => assertCheckpoint({ ...valid, ...change }, '0001.json')).toThrow(refusal)
})

/** Changes one byte without changing the length, and lets the file's times look as before. */
function flipByte(path: string): void {
  const bytes = readFileSync(path)
  bytes[0]! ^= 1
  execFileSync('sh', ['-c', 'cp -p "$1" "$1.t"; cat > "$1"; touch -r "$1.t" "$1"; rm "$1.t"', '-', path], {
    input: bytes,
  })
}

test('a restore puts right what only looks unchanged, and never follows a link', async () => {
  const { store, id, tree, commit, write, read, files } = newProject({ 'a.txt': 'one', 'b/c.txt': 'same' })
  commit()
  write({ 'a.txt': 'two' })
  commit()
  await pause(30)
  expect(workspaceChangesSinceHead(store, id)).toEqual([])
  flipByte(join(tree, 'b/c.txt'))
  expect(workspaceChangesSinceHead(store, id)).toEqual(['b/c.txt'])
  restoreWorkspaceCheckpoint(store, id, 1)
  expect([read('a.txt'), read('b/c.txt')]).toEqual(['one', 'same'])

  renameSync(join(tree, 'b'), `${tree}-elsewhere`)
  symlinkSync(`${tree}-elsewhere`, join(tree, 'b'))
  write({ 'b/mine.txt': 'mine' })
  restoreWorkspaceCheckpoint(store, id, 2)
  expect(files()).toEqual(['a.txt', 'b/c.txt'])
  expect(readdirSync(`${tree}-elsewhere`)).toEqual(['c.txt', 'mine.txt'])
})

test.each<[string, (path: string) => void, string]>([
  ['a flipped byte', flipByte, 'Checkpoint blob hash mismatch'],
  [
    'a missing byte',
    path => writeFileSync(path, readFileSync(path).subarray(1)),
    'Checkpoint blob hash mismatch',
  ],
  ['a missing blob', path => rmSync(path), 'Checkpoint blob is missing'],
  [
    'a link to the same bytes',
    path => {
      renameSync(path, `${path}.moved`)
      symlinkSync(`${path}.moved`, path)
    },
    'Checkpoint blob is invalid',
  ],
])('%s is named and never served, and everything else still opens', async (_, damage, refusal) => {
  const { store, id, commit, write, read } = newProject({ 'a.txt': 'one', 'b.txt': 'b' })
  commit([home])
  write({ 'a.txt': 'two' })
  commit([home])
  write({ 'a.txt': 'three' })
  // Long enough for the store to trust the files that it has seen.
  await pause(30)
  expect(workspaceChangesSinceHead(store, id)).toEqual(['a.txt'])
  commit([home])
  const damaged = validateWorkspaceCheckpoint(store, id, 2).files['a.txt']!.sha256
  damage(store.checkpointPath(id, 'blobs', damaged))

  expect(() => validateWorkspaceCheckpoint(store, id, 2)).toThrow(refusal)
  const before = readdirSync(store.setPath(id))
  expect(() => restoreWorkspaceCheckpoint(store, id, 2)).toThrow(refusal)
  expect(readdirSync(store.setPath(id))).toEqual(before)
  expect(read('a.txt')).toBe('three')
  write({ 'a.txt': 'two' })
  if (refusal !== 'Checkpoint blob is missing') expect(() => commit([home])).toThrow(refusal)
  else expect(commit([home]).n).toBe(4)
  expect(restoreWorkspaceCheckpoint(store, id, 1).n).toBe(1)
  expect(readAcceptedWorkspaceFile(store, id, 'a.txt').toString()).toBe('one')
  expect(existsSync(store.checkpointPath(id, 'versions', '0002.json'))).toBe(true)
})

test('damage to a record, a manifest or a conversation keeps to its project', () => {
  const { store, id, commit } = newProject()
  commit()
  const other = store.createSet('Other').id
  writeFileSync(store.checkpointPath(id, 'versions', '0001.json'), '{"n": 1')
  expect(() => listWorkspaceCheckpoints(store, id)).toThrow('Invalid workspace checkpoint: 0001.json')
  writeFileSync(store.setPath(id, 'set.json'), '')
  expect(store.listSets().map(set => set.id)).toEqual([other])
  expect(readdirSync(store.setPath(id))).toContain('set.json')
  expect(store.listDamagedSets()).toMatchObject([{ id, name: 'Damaged project', lastCheckpoint: null }])
  store.deleteSet(id)
  expect(store.listDamagedSets()).toEqual([])
})

test.each<[string, (project: string) => void, string]>([
  ['cut short', project => truncateSync(join(project, 'set.json'), 400), 'Shop'],
  ['empty', project => writeFileSync(join(project, 'set.json'), ''), 'Damaged project'],
  ['missing', project => rmSync(join(project, 'set.json')), 'Damaged project'],
  [
    'of the wrong kind',
    project => writeFileSync(join(project, 'set.json'), '{\n  "name": "Shop"\n}'),
    'Shop',
  ],
])('a project whose manifest is %s comes back with one of its versions', (_, damage, name) => {
  const { store, id, commit, read, write } = newProject({ 'a.txt': 'one', '_imported/fonts.css': '' })
  store.writeSet({ ...store.requireSet(id), origin: 'import' })
  commit([home])
  write({ 'a.txt': 'two' })
  damage(store.setPath(id))
  expect(new WorkspaceStore(store.root).listDamagedSets()).toMatchObject([{ id, name, lastCheckpoint: 1 }])
  restoreWorkspaceCheckpoint(store, id, 1)
  expect(store.requireSet(id)).toMatchObject({ name, origin: 'import', headCheckpoint: 1, draft: null })
  expect([read('a.txt'), store.listDamagedSets(), commit([home]).n]).toEqual(['one', [], 2])
})
