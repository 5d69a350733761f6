// The changes that a founder's work goes through, as they are made and as they look afterwards.
import { createHash } from 'node:crypto'
import * as fs from 'node:fs'
import { join } from 'node:path'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { commitWorkspace, commitWorkspaceUnlocked } from '../checkpoints/commit.ts'
import { listWorkspaceCheckpoints, validateWorkspaceCheckpoint } from '../checkpoints/reads.ts'
import { restoreWorkspaceCheckpoint } from '../checkpoints/restore.ts'
import { saveWorkspacePages } from '../pages/save-pages.ts'
import { WorkspaceStore } from '../store/workspace-store.ts'

const home: WorkspaceScreen = {
  id: 'screen-home',
  name: 'Home',
  sourcePath: 'screens/Home.tsx',
  x: 0,
  y: 0,
  width: 390,
  height: 844,
}

/**
 * The bytes are plain text under a PNG media type, so this is about storing an image, not decoding
 * one.
 */
const PNG = `data:image/png;base64,${Buffer.from('a picture').toString('base64')}`

/**
 * Writes straight into the working tree, past the store, so the files are in no checkpoint until
 * the next commit. The parent folder is made first, as paths may be nested.
 */
function write(store: WorkspaceStore, id: string, files: Record<string, string>): void {
  for (const [path, contents] of Object.entries(files)) {
    fs.mkdirSync(join(store.workspacePath(id, path), '..'), { recursive: true })
    fs.writeFileSync(store.workspacePath(id, path), contents)
  }
}

/**
 * The instruction goes into the screen's name and both documents, so a state that mixes two
 * commits differs from either of them in `describe`.
 */
const input = (instruction: string) => ({
  instruction,
  receipt: 'Done',
  reviewStatus: 'passed' as const,
  screens: [{ ...home, name: instruction }],
  projectionDocuments: { [home.id]: `<p>${instruction}</p>` },
  pageDocuments: { 'board:home': `<main>${instruction}</main>` },
})

/**
 * The default looks up the main project at the time of the call, so one must exist by then.
 */
export const commit = (store: WorkspaceStore, instruction: string, id = main(store)) =>
  commitWorkspace(store, id, input(instruction))

const message = (content: string) => ({
  id: content,
  role: 'user' as const,
  content,
  createdAt: '2026-01-01T00:00:00.000Z',
})

const ORGANISED = 'Organised'

/** A project with two checkpoints, an edit that isn't in them, and a conversation; and one without a draft. */
export function prepare(root: string): void {
  const store = new WorkspaceStore(root)
  const organised = store.createSet(ORGANISED).id
  write(store, organised, { 'screens/Home.tsx': 'home' })
  // The id is needed here: the only project so far is the one that `main` skips.
  commit(store, 'First', organised)
  const { id } = store.createSet('Shop')
  write(store, id, { 'screens/Home.tsx': 'first', 'styles/app.css': 'same' })
  commit(store, 'First')
  // `styles/app.css` isn't written again, so both checkpoints hold the same stylesheet, while
  // `screens/New.tsx` is only in the second.
  write(store, id, { 'screens/Home.tsx': 'second', 'screens/New.tsx': 'new', '.quorvane/context/a.md': 'a' })
  commit(store, 'Second')
  store.appendConversation(id, message('Hello'))
  store.beginDraft(id, 'Third')
  // Nothing commits these two files, so they exist only in the working tree. `describe` reads that
  // tree, and a change that fails must leave them as they are.
  write(store, id, { 'styles/app.css': 'edited', '.design-canvas.state.json': '{}' })
}

/**
 * Goes by the name that the project doesn't have, because `rename` turns `Shop` into `Renamed` and
 * a later call must still find it. After `create` two projects match and the first listed is
 * taken; with none it throws.
 */
const main = (store: WorkspaceStore): string => store.listSets().find(({ name }) => name !== ORGANISED)!.id

/** Names a page and deletes the one screen, which also changes two files of the working tree. */
function organise(store: WorkspaceStore): void {
  const { id } = store.listSets().find(({ name }) => name === ORGANISED)!
  saveWorkspacePages(store, id, [{ id: 'blank', name: 'Blank', screens: [] }], [home.id])
}

/** Files that come and go with the commit, as pages of an import do. */
function replacePage(store: WorkspaceStore): void {
  const id = main(store)
  // A `null` marks a file that goes: `screens/New.tsx` has been there since the second checkpoint,
  // while `Pricing.html` is new.
  const files = new Map([
    ['Pricing.html', 'new'],
    ['screens/New.tsx', null],
  ])
  // The manifest lock is taken here and held around the whole commit.
  store.withProjectManifestLock(id, () => commitWorkspaceUnlocked(store, id, input('Third'), files))
}

/**
 * The keys travel to the worker as text and are looked up there again. A new entry also joins the
 * tests that run over `everyChange`, so it has to work on the prepared store and, after a failure,
 * a second time on the same one.
 */
export const changes = {
  create: store => void store.createSet('Another'),
  commit: store => void commit(store, 'Third'),
  // The head is at checkpoint 2 by then, so this goes back by one, over a working tree with
  // uncommitted edits.
  restore: store => void restoreWorkspaceCheckpoint(store, main(store), 1),
  rename: store => void store.renameSet(main(store), 'Renamed'),
  append: store => void store.appendConversation(main(store), message('More')),
  'save image': store =>
    void store.saveConversationImages(main(store), [{ name: 'a', mediaType: 'image/png', dataUrl: PNG }]),
  organise,
  'replace page': replacePage,
  delete: store => store.deleteSet(main(store)),
} satisfies Record<string, (store: WorkspaceStore) => void>
export type Change = keyof typeof changes

/**
 * Flattens a folder into one record from relative path to text, such as `styles/app.css` to
 * `edited`. `path` grows with each level while `folder` stays the root. Empty folders leave no
 * entry, so they don't count as a difference.
 */
function contentsOf(folder: string, path = ''): Record<string, string> {
  return Object.fromEntries(
    fs
      .readdirSync(join(folder, path), { withFileTypes: true })
      .sort((a, b) => (a.name < b.name ? -1 : 1))
      .flatMap(entry => {
        const inner = join(path, entry.name)
        return entry.isDirectory()
          ? Object.entries(contentsOf(folder, inner))
          : [[inner, fs.readFileSync(join(folder, inner), 'utf8')]]
      }),
  )
}

/** Everything that counts about a store's projects, without times and random ids; damage makes it fail. */
export function describe(store: WorkspaceStore): string {
  // Each checkpoint is validated before its line, such as `2 Second`, is written, so a damaged one
  // throws instead of being listed.
  const projects = store.listSets().map(set => ({
    name: set.name,
    head: set.headCheckpoint,
    screens: set.screens,
    hasDraft: set.draft !== null,
    tree: contentsOf(store.workspacePath(set.id)),
    projections: contentsOf(store.setPath(set.id, 'projections')),
    checkpoints: listWorkspaceCheckpoints(store, set.id).map(
      ({ n, instruction }) => validateWorkspaceCheckpoint(store, set.id, n) && `${n} ${instruction}`,
    ),
    conversation: store.readConversation(set.id).map(({ content }) => content),
    images: imagesOf(store, set.id),
  }))
  // Projects are sorted by name because their ids are random. The result is a string, so states
  // from different processes can be compared with `===`.
  return JSON.stringify(
    projects.sort((a, b) => (a.name < b.name ? -1 : 1)),
    null,
    1,
  )
}

/**
 * An image's file name is the SHA-256 of its bytes, so one that was cut short no longer matches
 * its name and throws. Temporary files are passed over, and a project without the folder has no
 * images.
 */
function imagesOf(store: WorkspaceStore, id: string): string[] {
  const folder = store.setPath(id, 'conversation-images')
  if (!fs.existsSync(folder)) return []
  const names = fs.readdirSync(folder).filter(name => !name.endsWith('.tmp'))
  for (const name of names)
    if (
      createHash('sha256')
        .update(fs.readFileSync(join(folder, name)))
        .digest('hex') !== name
    )
      throw new Error(`Partial image ${name}`)
  return names
}

/** What an interrupted change may leave beside a project's own folders: nothing, once the store was opened. */
export const leftovers = (store: WorkspaceStore): string[] => [
  ...fs.readdirSync(join(store.root, 'sets')).filter(name => !name.startsWith('set-')),
  ...store
    .listSets()
    .flatMap(({ id }) => fs.readdirSync(store.setPath(id)))
    .filter(name => /^incoming|[0-9a-f]{12}\.tmp$|\.lock$|lock-tmp/.test(name)),
]
