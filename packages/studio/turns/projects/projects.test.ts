import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { commitWorkspace } from '../../workspace/checkpoints/commit.ts'
import { whenProjectIsFree } from '../../workspace/locks/project-slot.ts'
import { writeFiles } from '../../workspace/testing/project.ts'
import { openStudio } from '../testing/studio.ts'

const HOME = 'export default () => <h1>Home</h1>'

test('a workspace opens with one project, and its last project stays', async () => {
  const { studio } = openStudio()
  const first = await studio.snapshot()
  expect(first).toMatchObject({ projects: [{ name: 'Untitled project', headCheckpoint: null }], ready: true })
  const { id } = first.projects[0]!
  expect(first.pages).toEqual({ [id]: [] })
  expect((await studio.snapshot()).projects).toEqual(first.projects)
  expect(studio.deleteProject(id)).toBe(false)
  const second = studio.createProject('  Shop ')
  expect(second.name).toBe('Shop')
  expect(studio.renameProject(second.id, '   ')?.name).toBe('Untitled project')
  expect(studio.renameProject('set-unknown', 'A')).toBeNull()
  expect(studio.deleteProject(id)).toBe(true)
  expect((await studio.snapshot()).projects.map(project => project.id)).toEqual([second.id])
})

test('a project that is deleted while the workspace is read is left out', async () => {
  const { project, studio } = openStudio()
  const { id } = await project({ 'screens/Home.tsx': HOME })
  const other = await project({ 'screens/Other.tsx': HOME })
  const snapshot = studio.snapshot()
  expect(studio.deleteProject(id)).toBe(true)
  expect((await snapshot).projects).toMatchObject([{ id: other.id }])
})

test('a workspace opens as quickly however much the projects hold that are not open', async () => {
  const { project, store, studio } = openStudio()
  const first = await project({ 'screens/Home.tsx': HOME })
  const second = await project({ 'screens/Home.tsx': HOME, 'screens/Cart.tsx': HOME })
  const listed = async (id: string | null = null) =>
    Object.entries((await studio.snapshot(id)).pages).map(([id, { length }]) => [id, length])
  expect(await listed()).toEqual([[first.id, 1]])
  expect(await listed(second.id)).toEqual([[second.id, 2]])
  studio.setSetting({ activeProject: second.id })
  expect(await listed()).toEqual([[second.id, 2]])
  expect(await listed('set-gone')).toEqual([[second.id, 2]])
  expect(Object.keys((await studio.snapshot()).pages)).toEqual([first.id, second.id])
  store.deleteSet(second.id)
  expect(await listed(second.id)).toEqual([[first.id, 1]])
})

test('a workspace opens as quickly after many versions, whose receipts are shown in part', async () => {
  const { project, store, studio } = openStudio()
  const { id } = await project({ 'screens/Home.tsx': HOME })
  const size = async () => JSON.stringify(await studio.snapshot()).length
  const before = await size()
  const { screens } = store.requireSet(id)
  for (const document of ['a', 'b', 'c'])
    commitWorkspace(store, id, {
      instruction: 'Again',
      receipt: 'Checked. '.repeat(10_000),
      reviewStatus: 'passed',
      screens,
      projectionDocuments: { [screens[0]!.id]: document },
    })
  expect(await size()).toBeLessThan(before + 100)
  const versions = studio.versions(id, null)
  expect(versions).toHaveLength(4)
  expect(versions.at(-1)!.receipt).toMatch(/^Checked\. /)
  expect(JSON.stringify(versions).length).toBeLessThan(10_000)
})

test.each([
  [{}, {}, 'claude-code:claude-opus-5-5'],
  [
    { model: 'codex:gpt-6-sol', effort: 'low', reasoningEffort: 'max', medium: 4, activePages: { a: 'b' } },
    { model: 'codex:gpt-6.2-sol', effort: 'low', activePages: { a: 'b' } },
    'codex:gpt-6.2-sol',
  ],
  [
    { model: 'claude-code:claude-sonnet-5', activePages: { a: 1 } },
    { model: 'claude-code:claude-sonnet-5-5' },
    'claude-code:claude-opus-5-5',
  ],
  ['text', {}, 'claude-code:claude-opus-5-5'],
])('settings %j come back as far as they hold', async (patch, settings, model) => {
  const { studio, workspace } = openStudio()
  studio.setSetting(patch)
  expect(await studio.snapshot()).toMatchObject({ settings, model })
  expect((await studio.snapshot()).settings).toEqual(settings)
  expect(workspace.studioStore.readSettings({})).not.toHaveProperty('reasoningEffort')
})

test('a model whose agent tool is ready designs until the founder chooses another', async () => {
  let ready = 'codex:gpt-6.2-sol'
  const { studio } = openStudio({ readyModel: async () => ready })
  expect(await studio.snapshot()).toMatchObject({ model: 'codex:gpt-6.2-sol', settings: {} })
  ready = 'deepseek:deepseek-flash'
  expect((await studio.snapshot()).model).toBe('deepseek:deepseek-flash')
  studio.setSetting({ model: 'claude-code:claude-opus-5-5' })
  expect((await studio.snapshot()).model).toBe('claude-code:claude-opus-5-5')
})

test.each<[string, string[], number | null]>([
  ['only version', ['checkpoints/versions/0001.json'], null],
  ['manifest', ['set.json'], 1],
])('a damaged %s keeps no other project from opening, and says what can be done', async (_, path, last) => {
  const { studio, store, project } = openStudio()
  const { id } = await project({ 'screens/Home.tsx': HOME })
  const other = await project({ 'screens/Other.tsx': HOME })
  writeFileSync(store.setPath(id, ...path), '{')
  const { pages, projects } = await studio.snapshot()
  expect(projects.map(({ id, damaged, headCheckpoint }) => [id, damaged, headCheckpoint])).toEqual([
    [other.id, undefined, 1],
    [id, true, last],
  ])
  expect([pages[id], pages[other.id]?.length]).toEqual([[], 1])

  if (last) expect(studio.restoreProject(id, last)).toEqual({ ok: true })
  else expect(studio.deleteProject(id)).toBe(true)
  const after = await studio.snapshot()
  expect(after.projects.some(({ damaged }) => damaged)).toBe(false)
  expect(after.projects).toHaveLength(last ? 2 : 1)
  expect(studio.deleteProject(other.id)).toBe(last !== null)
})

test('a draft that was left behind becomes a checkpoint of the screens that build', async () => {
  const { studio, store } = openStudio()
  const { id } = store.createSet('Shop')
  expect(await studio.keepDraft(id)).toEqual({ ok: true })
  expect(store.requireSet(id).headCheckpoint).toBeNull()
  store.beginDraft(id, 'Design a shop')
  expect(await studio.keepDraft(id)).toEqual({
    ok: false,
    error: 'The import is still running. Stop it first.',
  })
  store.markDraftRecoverable(id, 'creator')
  const tree = store.workspacePath(id)
  writeFiles(tree, { 'screens/Home.tsx': HOME, 'screens/Broken.tsx': 'export default (' })
  expect(await studio.keepDraft(id)).toEqual({ ok: true })
  const kept = store.requireSet(id)
  expect(kept).toMatchObject({ headCheckpoint: 1, draft: null, reviewStatus: 'unreviewed' })
  expect(kept.screens.map(screen => screen.sourcePath)).toEqual(['screens/Home.tsx'])
  expect(await studio.keepDraft('set-none')).toEqual({ ok: false, error: 'Project not found.' })
})

test('nothing pulls the tree away from under a turn', async () => {
  const { studio, store, project } = openStudio()
  const { id } = await project({ 'screens/Home.tsx': HOME })
  await project()
  let finish = () => {}
  const turn = whenProjectIsFree(store.workspacePath(id), () => new Promise<void>(done => (finish = done)))
  await expect.poll(() => studio.deleteProject(id)).toBe(false)
  expect(studio.restoreProject(id, 1)).toEqual({
    ok: false,
    error: 'The designer is working on this project. Stop it before you restore a version.',
  })
  finish()
  await turn
  await expect.poll(() => studio.restoreProject(id, 1)).toEqual({ ok: true })
  expect(studio.restoreProject(id, 7)).toEqual({ ok: false, error: 'Workspace checkpoint not found' })
  expect(studio.deleteProject(id)).toBe(true)
})
