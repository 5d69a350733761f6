import { randomBytes } from 'node:crypto'
import fs, { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import sharp from 'sharp'
import { describe, expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../../workspace/testing/project.ts'
import { openStudio, PIXEL } from '../testing/studio.ts'
import { type PreviewEvidence, prepareBuildHandoff } from './build-handoff.ts'
import { encodeHandoffScreenshots } from './handoff-screenshots.ts'

const HOME = { 'screens/Home.tsx': 'export default () => <h1>Home</h1>' }

describe('an exported artboard', () => {
  const dialogs = (answer: () => string | null) => ({
    savePath: async (name: string) => {
      asked.push(name)
      return answer()
    },
    importDirectory: async () => null,
  })
  let asked: string[] = []

  test('is the accepted screen at the asked size, under a name that any disk takes', async () => {
    asked = []
    const file = join(temporaryFolder(), 'out.png')
    const { studio, project, store, renders } = openStudio({ dialogs: dialogs(() => file) })
    const { id } = await project(HOME)
    store.patchScreenMetadata(id, 'screen-home', { name: 'Home / Sign in' })
    expect(await studio.exportArtboard(id, 'screen-home', 2)).toEqual({ ok: true })
    expect(asked).toEqual(['Home - Sign in@2x.png'])
    expect(await sharp(readFileSync(file)).metadata()).toMatchObject({ width: 780, height: 1688 })
    expect(renders[0]).toMatchObject({
      workspaceRoot: null,
      viewport: { width: 390, height: 844, scale: 2 },
      committedProject: { id },
    })
  })

  test.each([
    ['light, where a design keeps its colours', HOME, undefined, 'data-theme="light"', undefined],
    ['dark, when the canvas shows it so', HOME, 'dark', 'data-theme="dark"', 'dark'],
    [
      'the look that an imported page names itself',
      { 'screens/Home.html': '<!doctype html><html data-theme="cupcake"><body>Hi</body></html>' },
      undefined,
      'data-theme="cupcake"',
      undefined,
    ],
  ] as const)('without a theme is %s', async (_name, files, colorMode, attribute, asked) => {
    const { studio, project, renders } = openStudio({ dialogs: dialogs(() => null) })
    const { id } = await project(files)
    await studio.exportArtboard(id, 'screen-home', 1, colorMode)
    expect(renders.at(-1)?.document.match(/<html[^>]*>/)?.[0]).toContain(attribute)
    expect(renders.at(-1)?.colorMode).toBe(asked)
  })

  test('is refused in words', async () => {
    let path: string | null = null
    const { studio, project, store, access } = openStudio({ dialogs: dialogs(() => path) })
    const { id } = await project(HOME)
    const refusal = async (screen: string, scale: number) => {
      const answer = await studio.exportArtboard(id, screen, scale)
      return 'error' in answer ? answer.error : answer
    }
    expect(await refusal('screen-home', 1)).toEqual({ ok: true, cancelled: true })
    expect(await refusal('screen-home', 4)).toBe('Choose 1×, 2×, or 3× export size.')
    expect(await refusal('screen-none', 1)).toBe('This artboard is no longer available.')
    const both = await Promise.all([refusal('screen-home', 1), refusal('screen-home', 1)])
    expect(both[1]).toBe('Wait for the current PNG export to finish.')
    const { screens, ...set } = store.requireSet(id)
    store.writeSet({ ...set, screens: screens.map(screen => ({ ...screen, width: 4000, height: 3000 })) })
    expect(await refusal('screen-home', 3)).toBe('This export is too large. Choose a smaller scale.')
    path = '/nowhere/out.png'
    expect(await refusal('screen-home', 1)).toBe('A file or folder that it needs is missing.')
    access.isCurrent = false
    expect(await refusal('screen-home', 1)).toBe('The workspace changed.')
  })

  test('leaves the picture that it was to replace when the disk is full', async () => {
    const folder = temporaryFolder()
    const file = join(folder, 'out.png')
    writeFileSync(file, 'Earlier')
    const { studio, project } = openStudio({ dialogs: dialogs(() => file) })
    const { id } = await project(HOME)
    const { writeFile } = fs.promises
    onTestFinished(() => {
      fs.promises.writeFile = writeFile
      syncBuiltinESMExports()
    })
    fs.promises.writeFile = async path => {
      await writeFile(path, 'Ha')
      throw new Error('ENOSPC: no space left on device, write')
    }
    syncBuiltinESMExports()
    expect(await studio.exportArtboard(id, 'screen-home', 1)).toEqual({
      ok: false,
      error: 'The disk is full. Free some space, then try again.',
    })
    expect(readdirSync(folder)).toEqual(['out.png'])
    expect(readFileSync(file, 'utf8')).toBe('Earlier')
  })

  test('keeps the faults that it was accepted with, and is given up without a picture', async () => {
    let screenshot = PIXEL
    const { studio, project } = openStudio({
      dialogs: dialogs(() => null),
      execute: () => ({ ok: false, screenshot }),
    })
    const { id } = await project(HOME)
    expect(await studio.exportArtboard(id, 'screen-home', 1)).toEqual({ ok: true, cancelled: true })
    screenshot = ''
    expect(await studio.exportArtboard(id, 'screen-home', 1)).toMatchObject({
      error: 'This artboard could not be rendered. Try exporting it again.',
    })
  })

  test('is given up when its project moved on meanwhile', async () => {
    let meanwhile = () => {}
    const { studio, project, store } = openStudio({
      dialogs: dialogs(() => null),
      execute: () => {
        meanwhile()
        return {}
      },
    })
    const { id } = await project(HOME)
    meanwhile = () => void store.compareAndSwapHeadCheckpoint(id, 1, null)
    expect(await studio.exportArtboard(id, 'screen-home', 1)).toEqual({
      ok: false,
      error: 'The design changed while exporting. Try again.',
    })
  })
})

describe('a hand-off to Build', () => {
  const evidence = (more: Partial<PreviewEvidence> = {}): PreviewEvidence => ({
    checkpoint: 1,
    screenshots: { 'screen-home': PIXEL, 'screen-cart': PIXEL },
    ...more,
  })

  test('carries the checkpoint, its documents and pictures under one hash', async () => {
    const { project, store } = openStudio()
    const { id } = await project({ ...HOME, 'screens/Cart.tsx': HOME['screens/Home.tsx'] })
    const given = evidence({
      screenshotsHiDpi: { 'screen-home': PIXEL, 'screen-cart': PIXEL },
      screenshotsDark: { 'screen-home': PIXEL },
    })
    const handoff = await prepareBuildHandoff(store, id, 1, given)
    expect(handoff).toMatchObject({
      projectId: id,
      checkpoint: 1,
      reviewStatus: 'unreviewed',
      reviewSummary: 'Native Studio checkpoint captured for founder review.',
      screens: [{ id: 'screen-cart', width: 390 }, { id: 'screen-home' }],
    })
    expect(Object.keys(handoff.files)).toEqual(['screens/Cart.tsx', 'screens/Home.tsx'])
    expect(handoff.projections['screen-home']?.html).toContain('<base data-quorvane-workspace-base')
    const [path, content] = Object.entries(JSON.parse(handoff.sourceBundle))[1] as [string, string]
    expect([path, Buffer.from(content, 'base64').toString()]).toEqual(Object.entries(HOME)[0])
    expect(handoff.screenshots.map(picture => picture.screenId)).toEqual(['screen-cart', 'screen-home'])
    expect(handoff.screenshotsHiDpi).toHaveLength(2)
    expect(handoff).not.toHaveProperty('screenshotsDark')
    const again = await prepareBuildHandoff(store, id, 1, given)
    expect(again.checkpointContentHash).toBe(handoff.checkpointContentHash)
    const other = await prepareBuildHandoff(store, id, 1, evidence())
    expect(other.checkpointContentHash).not.toBe(handoff.checkpointContentHash)
  })

  test('is refused for anything but a head with pictures of every screen', async () => {
    const { project, store, studio } = openStudio()
    const { id } = await project(HOME)
    const refusal = (n: number, given?: PreviewEvidence) =>
      prepareBuildHandoff(store, id, n, given).catch(error => error.message)
    expect(await studio.prepareBuildHandoff(id, 1).catch(error => error.message)).toContain(
      'no final rendered evidence',
    )
    expect(await refusal(1, evidence({ checkpoint: 2 }))).toContain('no final rendered evidence')
    expect(await refusal(2, evidence())).toContain('Only the current immutable')
    expect(await refusal(1, evidence({ screenshots: {} }))).toContain('must provide a rendered image')
    store.beginDraft(id, 'More')
    expect(await refusal(1, evidence())).toContain('Only the current immutable')
  })

  test('is made of a long page full of photographs too', async () => {
    const { project, store } = openStudio()
    const { id } = await project(HOME)
    const raw = { width: 700, height: 2000, channels: 3 } as const
    const png = await sharp(randomBytes(700 * 2000 * 3), { raw })
      .png({ compressionLevel: 0 })
      .toBuffer()
    const screenshots = { 'screen-home': `data:image/png;base64,${png.toString('base64')}` }
    const handoff = await prepareBuildHandoff(store, id, 1, evidence({ screenshots }))
    const { width, height } = await sharp(
      Buffer.from(handoff.screenshots[0]!.dataBase64, 'base64'),
    ).metadata()
    expect(height / width).toBeCloseTo(2000 / 700)
  })

  test('shrinks its pictures until they fit, and leaves out what cannot be read', async () => {
    const noise = Buffer.from(Array.from({ length: 1500 * 1500 * 3 }, () => Math.random() * 256))
    const large = await sharp(noise, { raw: { width: 1500, height: 1500, channels: 3 } })
      .png()
      .toBuffer()
    const sources = {
      large: `data:image/png;base64,${large.toString('base64')}`,
      small: PIXEL,
      broken: 'data:image/png;base64,AAAA',
      other: 'https://example.com/a.png',
    }
    const screens = ['large', 'small', 'broken', 'other', 'missing', 'toString'].map(id => ({ id }))
    const pictures = await encodeHandoffScreenshots(screens, sources, [1500, 400])
    expect(pictures.map(picture => picture.screenId)).toEqual(['large', 'small'])
    const widths = await Promise.all(
      pictures.map(
        async picture => (await sharp(Buffer.from(picture.dataBase64, 'base64')).metadata()).width,
      ),
    )
    expect(widths).toEqual([400, 1])
  })
})
