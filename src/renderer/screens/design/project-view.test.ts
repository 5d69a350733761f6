/*
 * Checks how a project's entries become one canvas or a single page, what the page signature is
 * made of, and how a selection settles when the list has changed. The entries are built once at
 * the top and shared, and the cases only read them. In the two tables the code under test runs
 * while the rows are built, so the test bodies only compare, and an exception there would stop the
 * table instead of failing one row.
 */
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import { describe, expect, test } from 'vitest'
import { pageEntry } from '../../testing/records.ts'
import { keepChoice, type PageChoice, selectedEntry } from './page-choice.ts'
import { pageSignature, projectView } from './project-view.ts'

/**
 * The board names only the light screen, in a section and in a note, so a dark view has to remap
 * it.
 */
const page = {
  id: 'shop',
  name: 'Shop',
  board: {
    sections: [{ id: 's', title: 'S', screens: [{ screen: 'home' }] }],
    notes: [{ text: 'n', screen: 'home' }],
  },
}
/**
 * Both members carry the same pair; the one whose id isn't the light id counts as the dark one.
 */
const pair = { light: 'home', dark: 'home-dark' }
const home = pageEntry('home', { page, colorModes: pair })
const dark = pageEntry('home-dark', { page, colorModes: pair })
const cart = pageEntry('cart', { page })
const blank = pageEntry('page:empty', { page: { id: 'empty', name: 'Empty' }, projectionKind: 'empty-page' })
const loose = pageEntry('loose')

describe('a project shows', () => {
  const pages = [home, dark, cart, blank, loose]
  // Without a second argument the first entry is the visible one, and an empty list gives null.
  const show = (list: WorkspacePageEntry[], visible = list[0] ?? null, origin?: 'import') =>
    projectView(origin, list, visible, 'light')

  test.each([
    [
      'the screens of a named page',
      show(pages),
      { kind: 'feature', pageId: 'shop', documentKey: 'board:shop' },
    ],
    [
      'loose screens on one canvas',
      show([loose]),
      { kind: 'feature', pageId: null, documentKey: 'board:canvas' },
    ],
    ['a loose screen beside named pages alone', show(pages, loose), { kind: 'page', page: loose }],
    ['an imported screen alone', show([loose], loose, 'import'), { kind: 'page', page: loose }],
    ['nothing', show([]), { kind: 'page', page: null }],
  ])('%s', (_, view, expected) => expect(view).toMatchObject(expected))

  test('the dark members of pairs, under their light names and on the same board', () => {
    // The visible entry is itself dark, yet the canvas starts from the light entries of its page:
    // home and cart. Home is swapped for home-dark and keeps its name, cart has no pair and stays,
    // and blank and loose don't belong to the page 'shop'.
    const view = projectView(undefined, pages, dark, 'dark')
    if (view.kind !== 'feature') throw new Error('It shows one page.')
    expect(view.pages.map(({ id, name }) => [id, name])).toEqual([
      ['home-dark', 'home'],
      ['cart', 'cart'],
    ])
    expect(view.documentKey).toBe('board:shop:dark')
    expect(view.board?.sections?.[0]?.screens).toEqual([{ screen: 'home-dark' }])
    // Dark mode alone doesn't change the key: cart has no pair, so nothing on the canvas is
    // rendered dark.
    expect(projectView(undefined, [cart], cart, 'dark')).toMatchObject({ documentKey: 'board:shop' })
  })
})

test('a new version or theme changes the signature', () => {
  const one = pageEntry('a', { contentHash: 'x' })
  expect(pageSignature([one, loose], null)).toBe('a:x|loose:uncommitted|theme:none')
  expect(pageSignature([], 'r1')).toBe('theme:r1')
})

describe('the selected page', () => {
  // Resolves the choice first and then looks up its entry, so each row checks both the page shown
  // and the choice that is kept.
  const select = (choice: PageChoice | undefined, pages: WorkspacePageEntry[], saved?: string) => {
    const kept = keepChoice(choice, pages, saved)
    return [selectedEntry(kept, pages)?.id, kept]
  }
  const chosen = { pageId: 'cart' }
  // The new page isn't listed yet, so the one under `before` is shown and the choice is kept as it
  // is.
  const made = { pageId: 'new', before: 'cart' }
  // Shares its page id with the blank entry 'page:empty', which is how a choice of the blank one
  // finds it.
  const filled = pageEntry('first', { page: { id: 'empty', name: 'Empty' } })
  test.each([
    ['stays', select(chosen, [home, cart]), ['cart', chosen]],
    ['is the saved one at first', select(undefined, [home, cart], 'cart'), ['cart', chosen]],
    [
      'gives way to the saved one once it is gone',
      select({ pageId: 'x' }, [home, cart], 'cart'),
      ['cart', chosen],
    ],
    ['is else the first', select({ pageId: 'x' }, [home, cart], 'y'), ['home', { pageId: 'home' }]],
    ['waits for a page that was just made', select(made, [home, cart]), ['cart', made]],
    [
      'becomes it once it is listed',
      select(made, [home, cart, pageEntry('new')]),
      ['new', { pageId: 'new' }],
    ],
    [
      'follows a blank page to its first screen',
      select({ pageId: 'page:empty' }, [home, filled]),
      ['first', { pageId: 'first' }],
    ],
    ['is none without pages', select(chosen, []), [undefined, null]],
  ])('%s', (_, result, expected) => expect(result).toEqual(expected))
})
