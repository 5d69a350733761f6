/*
 * Runs whole designs and turns with a scripted author and checks what ends up frozen, handed off
 * and told to that author. The helper `initiative` keeps the last hand-off and passes it to the
 * next design, so the order of calls within a test matters: a design has to come before anything
 * that asks for the project's id. The first group covers an existing design that serves as a
 * reference. The second follows the product's source through updates, restored versions, tampering
 * and files that must not stay.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import type { PreviousHandoff } from '../jobs/design-source.ts'
import { packet, run, TEA } from '../jobs/testing/design-job.ts'
import { openHandoff } from '../jobs/working-copy.ts'
import { type AuthorStep, scriptedAuthor } from '../turns/testing/author.ts'
import { openStudio, type StudioOptions, themeProposal } from '../turns/testing/studio.ts'
import { commitWorkspace } from '../workspace/checkpoints/commit.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { writeFiles } from '../workspace/testing/project.ts'
import { readNativeSourceContext, writeSourceContext } from './source-context.ts'

const MiB = 1024 ** 2
/**
 * Where the default folder `shop` of a packet lands once it is frozen.
 */
const SHOP = 'references/repositories/shop/'

type Files = Record<string, string>
const below = (folder: string, files: Files) =>
  Object.fromEntries(Object.entries(files).map(([path, text]) => [folder + path, text]))

/** An initiative whose designs follow each other in one project. */
function initiative(options: StudioOptions = {}) {
  // Read when the author runs, not when the studio opens, so `design` and `turn` set it before
  // they start anything.
  let step: AuthorStep = TEA
  const told: string[] = []
  const opened = openStudio({
    ...options,
    runAuthor: (input, deps) => {
      // One entry for each run of the author. As the text is JSON, quotes and line breaks in it
      // are escaped, and expectations match pieces without them.
      told.push(JSON.stringify([input.contextPacket, input.tokenContextPacket, input.documents]))
      return scriptedAuthor(step).runAuthor(input, deps)
    },
  })
  const { store, studio } = opened
  // Stays null until a first design is delivered; the helpers below that read it rely on that.
  let previous: PreviousHandoff | null = null
  const id = () => previous!.projectId
  return {
    ...opened,
    id,
    told: () => told.at(-1)!,
    handoff: () => previous!,
    /** What the last hand-off holds of a folder. */
    given: (folder = SHOP) =>
      Object.keys(previous!.files)
        .flatMap(path => (path.startsWith(folder) ? [path.slice(folder.length)] : []))
        .sort(),
    async design(
      files: Files,
      { folder = 'shop', author = TEA as AuthorStep, ignoredPaths = [] as string[] } = {},
    ) {
      step = author
      const initiativeContext = { ...packet(below(`repositories/${folder}/`, files)), ignoredPaths }
      const { outcome, delivered } = await run({ ...opened, asked: [] }, { previous, initiativeContext })
      if (outcome.kind === 'failed') throw new Error(outcome.message)
      // A delivery without success leaves the earlier hand-off in place for the next design.
      if (delivered[0]!.success) previous = delivered[0]!.handoff
    },
    // Works on the project directly and delivers no hand-off, so `given` still shows the last
    // design afterwards. A refusal becomes a thrown error, which makes a plain call an assertion
    // that the turn went through.
    async turn(author: AuthorStep = TEA, projectId = id()) {
      step = author
      const result = await studio.generate({ requestId: 'r', projectId, instruction: 'More tea' }, () => {})
      if (!result.ok) throw new Error(result.message)
    },
    /** As earlier versions of the application froze them. */
    freeze(files: Files, onDisk = files) {
      // The hashes follow `files` and the disk follows `onDisk`, so a test can make the two
      // disagree.
      const context = readNativeSourceContext(store, id())!
      for (const [path, text] of Object.entries(files)) context.fileHashes![SHOP + path] = sha256(text)
      writeFiles(store.workspacePath(id()), below(SHOP, onDisk))
      writeSourceContext(store, id(), context)
    },
    commit(projectId = id()) {
      const nothing = { instruction: '', receipt: '', screens: [], projectionDocuments: {} }
      return commitWorkspace(store, projectId, { ...nothing, reviewStatus: 'unreviewed' })
    },
  }
}

describe('an existing design', () => {
  async function imported(files: Files, options?: StudioOptions) {
    const at = initiative(options)
    const shop = await at.project(files)
    // The origin makes `designsFromOutside` list this project as an existing design.
    at.store.writeSet({ ...shop.set(), origin: 'code' })
    return { ...at, shop }
  }
  const screen = TEA.files['screens/Tea.tsx']

  test('is pictured in its own project, faults and all, and a page without a picture is passed over', async () => {
    const icon = `import { Leaf } from 'lucide-react'\nexport default () => <Leaf />`
    const at = await imported(
      { 'screens/Blank.tsx': screen, 'screens/Faulty.tsx': screen, 'screens/Icon.tsx': icon },
      {
        // An empty screenshot stands for a page without a picture. `Faulty` reports a failure and
        // still has to be pictured, so two pictures come from three screens.
        execute: ({ sourcePath }) =>
          sourcePath.includes('Blank') ? { screenshot: '' } : { ok: !/Faulty/.test(sourcePath) },
      },
    )
    await at.design({})
    expect(at.given('references/images/')).toEqual(['existing-1.png', 'existing-2.png'])
    // The icon's import has to resolve where the project lives, so the render must not start from
    // the new project.
    expect(at.renders[0]!.workspaceRoot).toBe(at.store.workspacePath(at.shop.id))
    expect(at.told()).toContain('“Blank” of the existing design gave no picture')
  })

  test('is given as far as it fits', async () => {
    // The four bytes of `app.css` come off the 32 MiB first, which leaves the film four bytes too
    // large while the small screen still fits.
    const at = await imported({ 'assets/film.mp4': 'x'.repeat(32 * MiB), 'screens/Shop.tsx': screen })
    await at.design({ 'app.css': 'a {}' })
    expect(at.given('references/design/')).toEqual(['screens/Shop.tsx'])
    expect(at.told()).toMatch(/left out[^.]*`assets\/film\.mp4`/)
  })

  test('leaves the company’s theme to the designer, once the founder has one of their own', async () => {
    const at = await imported({ 'screens/Shop.tsx': screen })
    const { themeAuthority } = at.workspace
    // A theme applied this way is no longer the one read from an import, so it is written beside
    // the copied design.
    themeAuthority.applyProposal(themeAuthority.stageProposal(themeProposal('p')).id)
    await at.design({})
    expect(at.given('references/')).toEqual(expect.arrayContaining(['design/screens/Shop.tsx', 'theme.css']))
  })

  test('that was never saved is none', async () => {
    const at = initiative()
    // The set has the right origin but no saved version, and the author must hear that there is no
    // reference.
    at.store.writeSet({ ...at.store.createSet('Shop', 'acme'), origin: 'code' })
    await at.design({})
    expect(at.told()).toContain('No unambiguous imported design')
  })
})

describe('the frozen source', () => {
  test('makes room for the current one, but keeps what a screen is built from', async () => {
    const at = initiative()
    // Each folder takes 2 MiB less 96 bytes, so four fit into 8 MiB and the fifth does not.
    // Dropping one `big.js` is enough to get below the limit again.
    const files = { 'app.css': 'a {}', 'big.js': 'x'.repeat(2 * MiB - 100) }
    // The import makes `app.css` an input of the screen's bundle, which moves it to the end of the
    // queue for removal.
    const author = {
      files: { 'screens/Cup.tsx': `import '../${SHOP}app.css'\nexport default () => <h1>Cup</h1>` },
    }
    await at.design(files, { author })
    for (const folder of ['b', 'c', 'd', 'e']) await at.design(files, { folder })
    // `shop` is the oldest folder: its unused file goes, its used one stays.
    expect(at.given()).toEqual(['app.css'])
    expect(at.given('references/repositories/e/')).toEqual(['app.css', 'big.js'])
    expect(at.told()).toMatch(/left out[^.]*shop\/big\.js/)
  })

  // Each row holds the end of the test's name, the product's files at first, and its files
  // afterwards.
  const changes: [string, Files, Files][] = [
    [
      'has files that no version records',
      { '.eslintrc.js': '1', 'a.css': '1' },
      { '.eslintrc.js': '1', 'a.css': '1' },
    ],
    ['changed', { 'a.css': '1' }, { 'a.css': '2', 'b.css': '2' }],
    ['changed the case of a name', { 'Button.tsx': '1' }, { 'button.tsx': '2' }],
    ['made a folder of a file', { 'theme.ts': '1' }, { 'theme.ts/index.ts': '2' }],
    ['made a file of a folder', { 'theme.ts/index.ts': '1' }, { 'theme.ts': '2' }],
  ]
  test.each(changes)('follows restores where the product %s', async (_, before, after) => {
    const at = initiative()
    await at.design(before)
    await at.design(after)
    // Names that begin with a dot are frozen on disk but do not appear in the hand-off.
    expect(at.given()).toEqual(Object.keys(after).filter(path => !path.startsWith('.')))
    // Going to and fro makes each state follow the other. A turn after each restore fails if files
    // and hashes are out of step.
    for (const version of [1, 2, 1]) {
      expect(at.studio.restoreProject(at.id(), version)).toEqual({ ok: true })
      await at.turn()
    }
    at.studio.restoreProject(at.id(), 2)
    await at.design(before)
    // Read from the disk and not from the hand-off, so that the dot file is checked as well.
    for (const [path, text] of Object.entries(before))
      expect(readFileSync(at.store.workspacePath(at.id(), SHOP + path), 'utf8')).toBe(text)
  })

  test('comes free where a disk took two names for one, or an update broke off', async () => {
    const at = initiative()
    await at.design({ 'Button.tsx': '1', 'a.css': '1' })
    // Records both spellings while the disk holds the newer text under each, which is the same on
    // disks that tell case apart and on those that do not.
    at.freeze({ 'button.tsx': '2' }, { 'Button.tsx': '2', 'button.tsx': '2' })
    await at.turn({})
    // Changes the file but not its hash, as an update that ended between the two would.
    at.freeze({}, { 'a.css': '2' })
    await at.design({ 'button.tsx': '2', 'a.css': '3' })
    expect(at.given()).toEqual(['a.css', 'button.tsx'])
  })

  // One author changes the file through its answer, the other deletes it from the workspace while
  // it runs.
  test.each([
    ['changes', { files: { ...TEA.files, [`${SHOP}a.css`]: 'mine' } }],
    ['removes', { ...TEA, during: ({ workspaceRoot }) => rmSync(join(workspaceRoot, SHOP, 'a.css')) }],
  ] satisfies [string, AuthorStep][])(
    'refuses a designer that %s a file, until a version is restored',
    async (_, author) => {
      const at = initiative()
      const refusal = `Frozen design reference changed: ${SHOP}a.css`
      await at.design({ 'a.css': '1' })
      const id = at.id()
      await expect(at.turn(author)).rejects.toThrow(refusal)
      // Keeping the draft reports the same refusal as a result instead of throwing it.
      expect(await at.studio.keepDraft(at.id())).toEqual({ ok: false, error: refusal })
      // The initiative's next design has nothing to do with that draft.
      await at.design({ 'a.css': '1' })
      // The next design continues in another project, and the old one goes on refusing until its
      // first version is restored.
      expect(at.id()).not.toBe(id)
      await expect(at.turn(TEA, id)).rejects.toThrow(refusal)
      at.studio.restoreProject(id, 1)
      await at.turn(TEA, id)
    },
  )

  test('loses the secrets that were once frozen, wherever they come back from', async () => {
    const at = initiative()
    const source = { 'design-tokens.json': '{}' }
    // The first two are dropped without being named by the product. `own/keys.js` stays until
    // `ignoredPaths` lists its folder.
    const secrets = { 'config/secrets.js': 'sk', 'tokens.json': '{"refresh_token":"1"}', 'own/keys.js': 'sk' }
    await at.design(source)
    at.freeze(secrets)
    // This version holds the secrets, so restoring it brings them back to the disk.
    const { n } = at.commit()
    at.studio.restoreProject(at.id(), n)
    const left = (projectId = at.id()) =>
      Object.keys(secrets).filter(path => existsSync(at.store.workspacePath(projectId, SHOP + path)))
    // The check runs while the author does, since the files have to be gone before it can read
    // them.
    await at.turn({ ...TEA, during: () => expect(left()).toEqual(['own/keys.js']) })

    // The bundle maps paths to base64 text, so the secrets are added in that form to arrive by way
    // of a hand-off.
    const sourceBundle = JSON.stringify({
      ...JSON.parse(at.handoff().sourceBundle),
      ...Object.fromEntries(Object.entries(secrets).map(([path, text]) => [SHOP + path, btoa(text)])),
    })
    const previous = { ...at.handoff(), files: {}, sourceBundle }
    const opened = await openHandoff(at.store, { workspaceSlug: 'acme', title: 'Tea', previous })
    await at.turn(TEA, opened)
    expect(left(opened)).toEqual(['own/keys.js'])

    at.studio.restoreProject(at.id(), 1)
    at.freeze(secrets)
    // The path ends in a slash and so closes the whole folder.
    await at.design(source, { ignoredPaths: ['own/'] })
    expect(at.given()).toEqual(['design-tokens.json'])
    // The restored version is older than the ignored path, yet the later rule still applies and
    // nothing is left.
    at.studio.restoreProject(at.id(), n)
    await at.turn({ ...TEA, during: () => expect(left()).toEqual([]) })
  })
})
