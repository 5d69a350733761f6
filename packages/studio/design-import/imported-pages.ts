// Single pages of an imported project: each change is a checkpoint, or nothing has changed. Its documents are built in a
// copy, so that the working tree changes with the head or not at all.

import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MEDIA } from '@shared/studio/media.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { escapeHtml } from '../html/escape.ts'
import { checkpointDocumentsForScreens } from '../page-document/checkpoint-documents.ts'
import { registriesWithout } from '../workspace/canvases/removed-artboards.ts'
import { commitWorkspaceUnlocked, type TreeChanges } from '../workspace/checkpoints/commit.ts'
import { headCheckpointOf } from '../workspace/checkpoints/reads.ts'
import { ScreenContents } from '../workspace/pages/screen-content.ts'
import { discoverImportedScreens } from '../workspace/screens/discover.ts'
import { DEFAULT_HEIGHT } from '../workspace/screens/screen-window.ts'
import { withCopyOfTree } from '../workspace/store/project-folders.ts'
import type { WorkspaceSet } from '../workspace/store/records.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { PAGE_WIDTH } from './imported-screens.ts'
import { FONTS_FILE } from './web-fonts.ts'

const MEDIUM = { ...MEDIA.web, width: PAGE_WIDTH, minHeight: DEFAULT_HEIGHT }

function requireImport(store: WorkspaceStore, setId: string, refusal: string): WorkspaceSet {
  const set = store.requireSet(setId)
  if (set.origin !== 'import') throw new Error(refusal)
  requireNoDraft(set)
  return set
}

/** The commit would close the draft of a turn that is at work on the same tree. */
function requireNoDraft({ draft }: WorkspaceSet): void {
  if (draft) throw new Error('Finish the current design draft before organizing pages')
}

const commitPages = (
  store: WorkspaceStore,
  setId: string,
  changes: TreeChanges,
  instruction: string,
  receipt: Record<string, unknown>,
): Promise<WorkspaceScreen[]> =>
  withCopyOfTree(store.setPath(setId), async workspaceRoot => {
    for (const [path, contents] of changes)
      if (contents === null) rmSync(join(workspaceRoot, path), { force: true })
      else writeFileSync(join(workspaceRoot, path), contents, { flag: 'wx' })
    const screens = discoverImportedScreens(workspaceRoot, store.requireSet(setId).screens, MEDIUM)
    const documents = await checkpointDocumentsForScreens({ workspaceRoot, projectId: setId, screens })
    const input = {
      instruction,
      receipt: JSON.stringify({ schemaVersion: 1, ...receipt }),
      reviewStatus: 'unreviewed' as const,
      screens,
      ...documents,
    }
    store.withProjectManifestLock(setId, () => {
      requireNoDraft(store.requireSet(setId))
      for (const [path, contents] of changes)
        if (contents !== null && existsSync(store.workspacePath(setId, path)))
          throw new Error(`Another ${path} has come meanwhile. Add the page again.`)
      commitWorkspaceUnlocked(store, setId, input, changes)
    })
    return screens
  })

/** A name that every system takes for a file, and that doesn't hide it. */
const fileTitle = (name: string): string =>
  name
    .trim()
    .replace(/[\\/:*?"<>|\p{Cc}]+/gu, '-')
    .replace(/^\.+/, '')
    .slice(0, 80)
    .trim() || 'Untitled Page'

export async function addImportedPage(
  store: WorkspaceStore,
  setId: string,
  name: string,
): Promise<{ screenId: string; fileName: string }> {
  requireImport(store, setId, 'Blank pages are an imported-project feature')
  const title = fileTitle(name)
  let fileName = `${title}.html`
  for (let n = 2; existsSync(store.workspacePath(setId, fileName)); n++) fileName = `${title} ${n}.html`
  const page = blankPage(title, path => existsSync(store.workspacePath(setId, path)))
  const screens = await commitPages(store, setId, new Map([[fileName, page]]), `Add page "${title}"`, {
    kind: 'add-page',
    fileName,
  })
  const screen = screens.find(({ sourcePath }) => sourcePath === fileName)
  if (!screen) throw new Error('New page was not discovered')
  return { screenId: screen.id, fileName }
}

const blankPage = (title: string, has: (path: string) => boolean): string =>
  [
    '<!doctype html>',
    '<html lang="en">',
    '<head>',
    '<meta charset="utf-8"/>',
    `<title>${escapeHtml(title)}</title>`,
    ...[FONTS_FILE, 'styles.css'].filter(has).map(path => `<link rel="stylesheet" href="${path}"/>`),
    '</head>',
    '<body>',
    '</body>',
    '</html>',
    '',
  ].join('\n')

/** Whether nothing stands on a page yet. One with scripts may fill itself. */
export const isBlankPage = (html: string): boolean =>
  /<body>\s*<\/body>/i.test(html) && !/<script\b/i.test(html)

/** All artboards of a canvas page go with it. */
export async function deleteImportedPage(
  store: WorkspaceStore,
  setId: string,
  screenId: string,
): Promise<void> {
  const set = requireImport(store, setId, 'Page deletion is an imported-project feature')
  const screen = set.screens.find(({ id }) => id === screenId)
  if (!screen) throw new Error('Page not found')
  const { name, sourcePath } = screen
  const shown = set.screens.filter(screen => screen.sourcePath === sourcePath)
  const registries = registriesWithout(store.workspacePath(setId), shown, new Set([sourcePath]))
  const removed = [sourcePath, ...ownStylesheet(store, set, sourcePath), ...registries.keys()]
  await commitPages(store, setId, new Map(removed.map(path => [path, null])), `Delete page "${name}"`, {
    kind: 'delete-page',
    sourcePath,
  })
}

/** The stylesheet that is named after a page, unless another page uses it, also on a disk that ignores case. */
function ownStylesheet(store: WorkspaceStore, set: WorkspaceSet, sourcePath: string): string[] {
  const stylesheet = sourcePath.replace(/\.(?:jsx|tsx|html?)$/i, '.css')
  const head = headCheckpointOf(store, set)
  const contents = new ScreenContents(store, set.id)
  const others = new Set(set.screens.map(screen => screen.sourcePath).filter(path => path !== sourcePath))
  const used = head ? [...others].flatMap(page => contents.partsOf(head, page)) : []
  return used.some(part => part.toLowerCase() === stylesheet.toLowerCase()) ? [] : [stylesheet]
}
