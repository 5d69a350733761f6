import { spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { newProject, screen, temporaryFolder, writeFiles } from '../testing/project.ts'
import { WorkspaceStore } from './workspace-store.ts'

test('writes a new project in the form that later releases read', () => {
  const store = new WorkspaceStore(temporaryFolder())
  const { id, createdAt } = store.createSet(' Shop ', '', { handoff: { projectId: 'set-a', checkpoint: 3 } })
  expect(id).toMatch(/^set-[0-9a-f-]{36}$/)
  expect(readFileSync(store.setPath(id, 'set.json'), 'utf8')).toBe(`{
  "handoff": {
    "projectId": "set-a",
    "checkpoint": 3
  },
  "activeShadowId": null,
  "schemaVersion": 2,
  "engine": "tessaloom",
  "id": "${id}",
  "name": " Shop ",
  "createdAt": "${createdAt}",
  "updatedAt": "${createdAt}",
  "frameOrder": [],
  "screens": [],
  "headCheckpoint": null,
  "reviewStatus": "unreviewed",
  "draft": null
}
`)
  expect(readdirSync(store.setPath(id)).sort()).toEqual([
    'checkpoints',
    'context',
    'projections',
    'set.json',
    'workspace',
  ])
})

test('what a dead process left of a project goes at the next start, and nothing else', async () => {
  const { store, id: whole } = newProject()
  const { pid: dead } = spawnSync(process.execPath, ['--version'])
  const half = () => {
    const known = readdirSync(join(store.root, 'sets'))
    void store.createFilledSet('Half', 'acme', { origin: 'import' }, () => new Promise(() => {}))
    return readdirSync(join(store.root, 'sets')).find(id => !known.includes(id))!
  }
  const alive = half()
  const abandoned = half()
  const used = half()
  store.beginDraft(used, 'Paint it')
  for (const id of [abandoned, used]) writeFileSync(store.setPath(id, 'maker'), `${dead}`)
  const kept = new WorkspaceStore(store.root).listSets().map(({ id }) => id)
  expect(kept.sort()).toEqual([whole, alive, used].sort())

  const done = await store.createFilledSet('Done', 'acme', {}, async id => id)
  expect(readdirSync(store.setPath(done))).not.toContain('maker')
})

test('lists valid projects only, oldest first, by workspace when asked', () => {
  const store = new WorkspaceStore(temporaryFolder())
  const made = ['a', 'b', 'c'].map((name, index) => {
    const set = {
      ...store.createSet(name, index ? 'acme' : undefined),
      createdAt: `2026-01-0${3 - index}T00:00:00.000Z`,
    }
    store.writeSet(set)
    return set
  })
  const [a, b, c] = made
  writeFiles(store.root, {
    'sets/set-torn/set.json': '{"schemaVersion": 2,',
    'sets/set-copy/set.json': JSON.stringify(a),
    'sets/Other/set.json': JSON.stringify({ ...a, id: 'Other' }),
  })
  expect(store.listSets().map(set => set.name)).toEqual(['c', 'b', 'a'])
  expect(store.listSets('acme').map(set => set.id)).toEqual([c!.id, b!.id])
  expect(store.readSet('set-copy')).toBeUndefined()
  expect(() => store.renameSet('set-torn', 'x')).toThrow('Workspace set not found')
  expect(() => store.renameSet('set-none', 'x')).toThrow('Workspace set not found')
  expect(() => store.readSet('Other')).toThrow('Invalid workspace set id')
})

test.each([
  ['without a draft key', { draft: undefined }],
  ['with head 0', { headCheckpoint: 0 }],
  ['with head 1.5', { headCheckpoint: 1.5 }],
  ['of another engine', { engine: 'other' }],
  ['with a misplaced screen', { screens: [{ ...screen('Home'), x: null }] }],
])('a manifest %s is no project, and is refused before it is written', (_, change) => {
  const { store, id } = newProject()
  const set = store.readSet(id)!
  expect(() => store.writeSet({ ...set, ...(change as object) })).toThrow()
  expect(store.readSet(id)).toEqual(set)
  writeFileSync(store.setPath(id, 'set.json'), JSON.stringify({ ...set, ...change }))
  expect(store.readSet(id)).toBeUndefined()
})

test('keeps what it does not know, and refuses a write after the head moved', () => {
  const { store, id, commit } = newProject()
  const old = store.readSet(id)!
  store.writeSet({ ...old, later: { release: true } } as typeof old)
  commit()
  expect(store.renameSet(id, 'New')).toMatchObject({
    name: 'New',
    headCheckpoint: 1,
    later: { release: true },
  })
  expect(() => store.writeSet(old)).toThrow('Workspace checkpoint conflict')
  expect(() => store.compareAndSwapHeadCheckpoint(id, null, 1)).toThrow('Workspace checkpoint conflict')
  expect(store.readSet(id)!.name).toBe('New')
})

test('locks several projects in one order and each of them once', () => {
  const store = new WorkspaceStore(temporaryFolder())
  const ids = [store.createSet('a').id, store.createSet('b').id]
  const locked = () => ids.filter(id => readdirSync(store.setPath(id)).includes('set.json.lock')).length
  expect(store.withProjectManifestLocks([...ids, ...ids], locked)).toBe(2)
  expect(store.withProjectManifestLocks([], locked)).toBe(0)
  store.withProjectManifestLock(ids[0]!, () => {
    expect(() => store.renameSet(ids[0]!, 'x')).toThrow('Workspace checkpoint conflict')
    expect(locked()).toBe(1)
  })
})

test('names and moves a screen', () => {
  const { store, id, commit } = newProject()
  commit([screen('Home')])
  const patch = (change: object) => store.patchScreenMetadata(id, 'screen-home', change)
  expect(patch({ name: ' Start ', x: 10.5, y: -0.5 })).toMatchObject({ name: 'Start', x: 11, y: 0 })
  expect(Object.is(patch({ y: -0.5 }).y, 0)).toBe(true)
  expect(patch({ x: -2.5 })).toMatchObject({ name: 'Start', x: -2 })
  expect(() => patch({ name: ' ' })).toThrow('Workspace screen name is required')
  expect(() => patch({ x: Number.NaN })).toThrow('Workspace screen position must be finite')
  expect(() => store.patchScreenMetadata(id, 'screen-none', {})).toThrow('Workspace screen not found')
})

test('leads a draft through its life', () => {
  const { store, id } = newProject({ '.quorvane/context/a.md': 'a' })
  expect(() => store.markDraftRecoverable(id, 'preview')).toThrow('Workspace draft not active')
  expect(store.beginDraft(id, 'Blue').draft).toMatchObject({
    status: 'editing',
    instruction: 'Blue',
    lastErrorStage: null,
  })
  expect(store.recoverInterruptedDrafts()).toEqual([id])
  expect(store.recoverInterruptedDrafts()).toEqual([])
  const { draft } = store.readSet(id)!
  expect(draft).toMatchObject({
    status: 'recoverable',
    instruction: 'Blue',
    lastErrorStage: 'process_interrupted',
  })
  store.beginDraft(id, 'Green')
  expect(store.restoreDraft(id, draft).draft).toEqual(draft)
  expect(store.restoreDraft(id, null).draft).toBeNull()
})

test('recovers the other drafts when one project can’t be written', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const store = new WorkspaceStore(temporaryFolder())
  const [held, free] = ['a', 'b'].map(name => store.beginDraft(store.createSet(name).id, 'Blue').id)
  store.withProjectManifestLock(held!, () => expect(store.recoverInterruptedDrafts()).toEqual([free]))
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(held!))
  warn.mockRestore()
  expect(store.recoverInterruptedDrafts()).toEqual([held])
})

test('gives paths inside the project only, and none through a link', () => {
  const { store, id } = newProject()
  expect(store.workspacePath(id, 'a/../b')).toBe(join(store.root, 'sets', id, 'workspace', 'b'))
  expect(() => store.setPath(id, '..')).toThrow('Invalid workspace path')
  expect(() => store.workspacePath(id, 'a', '../../set.json')).toThrow('Invalid workspace path')
  expect(() => store.projectionPath('Set-1', 'screen-Home')).toThrow('Invalid workspace screen id')
  expect(() => store.designSystemPath('Acme')).toThrow('Invalid workspace slug')
  const moved = join(store.root, 'moved')
  renameSync(store.setPath(id, 'checkpoints'), moved)
  symlinkSync(moved, store.setPath(id, 'checkpoints'))
  expect(() => store.checkpointPath(id, 'blobs')).toThrow('Design-system path contains a symlink')
})

// What a kill between two renames leaves, also when it was an earlier release's.
test.each(['workspace', 'projections'])('brings a missing %s back when the store opens', folder => {
  const { store, id } = newProject({ 'a.txt': 'the only copy' })
  const place = store.setPath(id, folder)
  writeFiles(place, { kept: 'yes' })
  renameSync(place, `${place}.previous-1`)
  mkdirSync(`${place}.restore-1`)
  const opened = new WorkspaceStore(store.root)
  expect(readFileSync(join(opened.setPath(id, folder), 'kept'), 'utf8')).toBe('yes')
  expect(readdirSync(opened.setPath(id)).filter(name => /^(?:workspace|projections)[.]/.test(name))).toEqual(
    [],
  )
})
