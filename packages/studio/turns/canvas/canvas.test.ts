/*
 * Checks the list of pages and the page documents that a studio gives the canvas. Each test opens
 * its own studio, makes a project whose files become the first checkpoint, and then changes the
 * working tree, the checkpoints or the stored records. Results come back in two ways: `entries`
 * gives the list by id, and `studio.readPage` gives the document of one entry. Most cases turn on
 * whether the tree or the accepted state has to answer. Where a document is read both before and
 * after a change, the first read shows that the second isn't a stale copy.
 */
import { rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { scriptedAuthor } from '../testing/author.ts'
import { openStudio, themeProposal } from '../testing/studio.ts'

const screen = (text: string) => `export default () => <h1>${text}</h1>`
/**
 * Cart is on the page `shop` and Home is on no page, so the two take different paths when they are
 * renamed or deleted.
 */
const FILES = {
  'screens/Home.tsx': screen('Home'),
  'screens/Cart.tsx': screen('Cart'),
  'pages.json': JSON.stringify({ pages: [{ id: 'shop', name: 'Shop', screens: ['screens/Cart.tsx'] }] }),
}
/**
 * Takes a new snapshot on each call. The keys keep the order of the list, so a test that doesn't
 * sort them checks the order too.
 */
const entries = async ({ studio }: ReturnType<typeof openStudio>, id: string) =>
  Object.fromEntries((await studio.snapshot()).pages[id]!.map(entry => [entry.id, entry]))

describe('the canvas list', () => {
  test('follows the working tree, with the history and names that checkpoints and the founder gave', async () => {
    const opened = openStudio()
    const { id, write } = await opened.project(FILES)
    const { studio, store } = opened
    store.patchScreenMetadata(id, 'screen-home', { name: 'Welcome' })
    write({ 'screens/New.tsx': screen('New'), 'screens/Home.tsx': screen('Changed') })
    rmSync(store.workspacePath(id, 'screens/Cart.tsx'))
    write({ 'pages.json': '{"pages":[]}' })
    const listed = await entries(opened, id)
    expect(Object.keys(listed).sort()).toEqual(['screen-home', 'screen-new'])
    expect(listed['screen-home']).toMatchObject({ name: 'Welcome', contentHash: expect.any(String) })
    expect(listed['screen-new']).toMatchObject({ name: 'New', device: { platform: 'ios' } })
    // The new file is in no checkpoint yet, so its entry carries no time or hash and its history
    // is empty.
    for (const known of ['updatedAt', 'contentHash']) expect(listed['screen-new']).not.toHaveProperty(known)
    expect(studio.versions(id, 'screen-home')).toMatchObject([{ n: 1, active: true }])
    expect(studio.versions(id, 'screen-new')).toEqual([])

    // With an unreadable page list the canvas falls back to the accepted screens: Cart is back
    // although its file is deleted, and New is missing although its file exists. Reading a
    // document reports the error instead.
    write({ 'pages.json': '{' })
    expect(Object.keys(await entries(opened, id)).sort()).toEqual(['screen-cart', 'screen-home'])
    await expect(studio.readPage(id, 'board:shop')).rejects.toThrow(/^pages\.json /)
  })

  test.each([
    ['the only one', { 'pages.json': FILES['pages.json'], 'screens/Cart.tsx': FILES['screens/Cart.tsx'] }],
    ['one of several', FILES],
  ])('a deleted page comes back with a version of the project, also %s', async (_, files) => {
    const opened = openStudio()
    const { id } = await opened.project(files)
    const before = await entries(opened, id)
    expect(await opened.studio.deletePage(id, 'screen-cart')).toEqual({ ok: true })
    const { pages } = await opened.studio.snapshot()
    // `shop` has one screen, so the list loses exactly one entry; in the first case that leaves it
    // empty.
    expect(pages[id]).toHaveLength(Object.keys(before).length - 1)
    expect(opened.studio.versions(id, null)).toMatchObject([
      { n: 1, active: false, changes: 'Shop' },
      { n: 2, active: true },
    ])
    expect(opened.studio.restoreProject(id, 1)).toEqual({ ok: true })
    expect(Object.keys(await entries(opened, id))).toEqual(Object.keys(before))
  })

  test('a full disk is told where something is renamed, and not taken for a refusal', async () => {
    const { project, store, studio } = openStudio()
    const { id } = await project(FILES)
    const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
    vi.spyOn(store, 'withProjectManifestLock').mockImplementation(() => {
      throw full
    })
    // `renamePage` answers an ordinary refusal with false, so a full disk has to be thrown or it
    // would look like a rejected name. Home's name goes to the screen's metadata and Cart's to the
    // page list, so both ways of saving are covered.
    expect(() => studio.renamePage(id, 'screen-home', 'Start')).toThrow(/^The disk is full\./)
    expect(() => studio.renamePage(id, 'screen-cart', 'Start')).toThrow(/^The disk is full\./)
    expect(() => studio.renameProject(id, 'Start')).toThrow(/^The disk is full\./)
  })

  test('pages are added, renamed and deleted, each in a checkpoint of its own', async () => {
    const opened = openStudio()
    const { studio } = opened
    const { id, set } = await opened.project(FILES)
    // A blank name still gives a usable page with the id `page`. The next page named 'Page' would
    // get the same id, hence the ending `-2`.
    expect(await studio.addPage(id, '  ')).toEqual({ ok: true, pageId: 'page:page' })
    expect(await studio.addPage(id, 'Page')).toEqual({ ok: true, pageId: 'page:page-2' })
    expect(studio.renamePage(id, 'page:page', 'Checkout')).toBe(true)
    expect(studio.renamePage(id, 'screen-cart', 'Store')).toBe(true)
    expect(studio.renamePage(id, 'screen-home', ' Start ')).toBe(true)
    expect(studio.renamePage(id, 'screen-home', ' ')).toBe(false)
    let listed = await entries(opened, id)
    expect(listed['page:page']?.name).toBe('Checkout')
    expect(listed['screen-cart']?.page?.name).toBe('Store')
    expect(listed['screen-home']?.name).toBe('Start')

    // Home is on no named page and the project isn't an import, so there is no page to delete.
    expect(await studio.deletePage(id, 'screen-home')).toEqual({
      ok: false,
      error: 'Workspace page not found',
    })
    expect(await studio.deletePage(id, 'screen-cart')).toEqual({ ok: true })
    expect(await studio.deletePage(id, 'page:page')).toEqual({ ok: true })
    listed = await entries(opened, id)
    expect(Object.keys(listed)).toEqual(['screen-home', 'page:page-2'])
    // The project starts at checkpoint 1; two added pages, two renamed pages and two deleted ones
    // make 7. Renaming Home adds none, because it only patches the screen's metadata.
    expect(set().headCheckpoint).toBe(7)

    opened.store.beginDraft(id, 'More')
    expect(await studio.addPage(id, 'Late')).toEqual({
      ok: false,
      error: 'Finish the current design draft before organizing pages',
    })
  })

  test('pages of a kept draft are organised with their screens that are broken or unwritten', async () => {
    const opened = openStudio()
    const { studio, store } = opened
    const { id, write, set } = await opened.project(FILES)
    // One screen doesn't build, one does, and one has no file at all; all three are on the same
    // page.
    const screens = ['screens/Broken.tsx', 'screens/Cart.tsx', 'screens/Later.tsx']
    store.beginDraft(id, 'More')
    write({
      'screens/Broken.tsx': '<',
      'pages.json': JSON.stringify({ pages: [{ id: 'shop', name: 'Shop', screens }] }),
    })
    store.markDraftRecoverable(id, 'creator')
    await studio.keepDraft(id)
    expect(await studio.addPage(id, 'Blog')).toEqual({ ok: true, pageId: 'page:blog' })
    // The broken screen stands for its page, so the name goes to `shop` and shows on Cart. The
    // project's own records hold only the screens that were built, which is why Broken and Later
    // are absent below.
    expect(studio.renamePage(id, 'screen-broken', 'Store')).toBe(true)
    expect(set().screens.map(({ id, page }) => [id, page?.name])).toEqual([
      ['screen-home', undefined],
      ['screen-cart', 'Store'],
    ])
    // Deleting through the broken screen takes the whole page with it: Broken, Cart and Later all
    // leave the list.
    expect(await studio.deletePage(id, 'screen-broken')).toEqual({ ok: true })
    expect(Object.keys(await entries(opened, id))).toEqual(['screen-home', 'page:blog'])
  })

  test('a broken screen of a kept draft takes a name, though it is on no page', async () => {
    const opened = openStudio()
    const { id } = await opened.project({ ...FILES, 'screens/Broken.tsx': '<' })
    // The name is saved as a new page that lists just this file, so it is found under `page` and
    // not as the screen's own name.
    expect(opened.studio.renamePage(id, 'screen-broken', 'Soon')).toBe(true)
    expect((await entries(opened, id))['screen-broken']!.page?.name).toBe('Soon')
  })
})

describe('a document for the canvas', () => {
  test('is the working tree’s, built again only after a change', async () => {
    const { studio, project, store } = openStudio()
    const { id, write } = await project(FILES)
    const page = await studio.readPage(id, 'board:shop')
    expect(page).toContain('"Cart"')
    expect(page).toContain('data-qv-src')
    expect(page).toContain(`quorvane-studio://${id}/`)
    expect(await studio.readPage(id, 'board:shop')).toBe(page)
    const home = await studio.readPage(id, 'screen-home')
    expect(home).toContain('data-quorvane-device')
    write({ 'screens/Cart.tsx': screen('Basket') })
    expect(await studio.readPage(id, 'board:shop')).toContain('"Basket"')
    // Only the file's time changes, not its content, so the document has to come out the same.
    utimesSync(store.workspacePath(id, 'screens/Home.tsx'), 1, 1)
    expect(await studio.readPage(id, 'screen-home')).toBe(home)
  })

  test('keeps a place for a screen that is listed before it is drawn', async () => {
    const opened = openStudio()
    const { id, write } = await opened.project({ 'screens/Home.tsx': screen('Home') })
    write({
      'pages.json':
        '{"pages":[{"id":"shop","name":"Shop","screens":["screens/Home.tsx","screens/Later.tsx"]}]}',
    })
    const listed = await entries(opened, id)
    expect(listed['screen-later']).toMatchObject({ unwritten: true, page: { id: 'shop' } })
    expect(listed['screen-home']).not.toHaveProperty('unwritten')
    const page = await opened.studio.readPage(id, 'board:shop')
    expect(page).toContain('"Home"')
    // `[^>]*` can't cross the end of a tag, so both attributes must stand on the same element.
    expect(page).toMatch(/data-quorvane-screen="screen-later"[^>]* data-quorvane-unwritten/)
    expect(page).not.toContain('data-quorvane-error=')
  })

  test('stands as tall as its screens were measured', async () => {
    const { runAuthor } = scriptedAuthor({ files: { 'screens/Cart.tsx': screen('Long') } })
    const metrics = { nodes: 1, width: 390, height: 2345, loadMs: 1 }
    const { studio, project } = openStudio({ runAuthor, execute: () => ({ metrics }) })
    const { id, write } = await project(FILES)
    // The tree already holds the text that the scripted author will write. The height in the last
    // read therefore comes from the turn's measurement, not from different content.
    write({ 'screens/Cart.tsx': screen('Long') })
    expect(await studio.readPage(id, 'board:shop')).not.toContain('height:2345px')
    expect(await studio.generate({ requestId: 'r', projectId: id, instruction: 'Longer' })).toEqual({
      ok: true,
    })
    expect(await studio.readPage(id, 'board:shop')).toContain('height:2345px')
  })

  test('tells the file and line of what does not build, and recovers with the next edit', async () => {
    const { studio, project } = openStudio()
    const { id, write } = await project(FILES)
    write({ 'screens/Cart.tsx': 'import "./gone"\nexport default () => <h1>' })
    await expect(studio.readPage(id, 'board:shop')).rejects.toThrow(/^screens\/Cart\.tsx:2 /)
    await expect(studio.readPage(id, 'screen-cart')).rejects.toThrow(/^screens\/Cart\.tsx:2 /)
    write({ 'screens/Cart.tsx': screen('Mended') })
    expect(await studio.readPage(id, 'board:shop')).toContain('"Mended"')
  })

  test('is the accepted one for a page that the tree no longer has', async () => {
    const { studio, project, store } = openStudio()
    const { id } = await project(FILES)
    // Only the tree loses the page; the head checkpoint still has it, and the board is served from
    // there. An id that neither of them knows is refused, and so is `page:shop`, the form of id
    // that an empty page has.
    writeFileSync(join(store.workspacePath(id), 'pages.json'), '{"pages":[]}')
    expect(await studio.readPage(id, 'board:shop')).toContain('"Cart"')
    await expect(studio.readPage(id, 'board:none')).rejects.toThrow('Workspace page document not found')
    await expect(studio.readPage(id, 'screen-none')).rejects.toThrow('Workspace page not found')
    await expect(studio.readPage(id, 'page:shop')).rejects.toThrow('Workspace page not found')
  })

  test.each(['a.css', 'a.js', 'a.svg'])('of an imported page changes with %s', async part => {
    const { studio, project, store } = openStudio()
    // Each run writes just one of the three linked files. The content needn't suit its type, since
    // only a change in it matters here.
    const { id, write } = await project({
      'Home.html': '<link rel="stylesheet" href="a.css"><script src="a.js"></script><img src="a.svg">',
      [part]: 'a{}',
    })
    store.writeSet({ ...store.requireSet(id), origin: 'import' })
    const entry = (await studio.snapshot()).pages[id]![0]!.id
    const before = await studio.readPage(id, entry)
    // Two equal reads come first, so the difference after the write can be put down to the changed
    // part.
    expect(await studio.readPage(id, entry)).toBe(before)
    write({ [part]: 'a{color:red}' })
    expect(await studio.readPage(id, entry)).not.toBe(before)
  })

  test('wears the theme of the workspace, unless the project recreates a product', async () => {
    const { studio, project, store, workspace } = openStudio()
    const { id } = await project(FILES)
    expect(await studio.readPage(id, 'screen-home')).not.toContain('data-quorvane-theme')
    workspace.themeAuthority.stageProposal(themeProposal('a'))
    studio.applyProposed('a')
    expect(await studio.readPage(id, 'screen-home')).toContain('data-quorvane-theme')
    // The workspace keeps its theme and no file changes. Only the origin differs, so a themed
    // document built earlier must not be handed out again.
    store.writeSet({ ...store.requireSet(id), origin: 'code' })
    expect(await studio.readPage(id, 'screen-home')).not.toContain('data-quorvane-theme')
  })
})
