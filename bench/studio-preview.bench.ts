// A batch of previews (bundle, render, pictures, design checks) against bare screenshots of the same documents.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { executePreviewDocumentOn, previewWorkspace } from '@quorvane/studio'
import { chromium } from 'playwright-core'
import { findBrowser } from '../packages/desktop-platform/browser/find-browser.ts'
import { openTestApplication } from '../packages/desktop-platform/testing.ts'
import { offscreenPreviewSurfaces } from '../src/main/studio/preview-surfaces.ts'

/**
 * Times eight previews made together against eight plain screenshots, also taken together, of the
 * documents that those previews produced. Previews run on the offscreen surfaces of a test
 * application, screenshots in a separate Chromium with a temporary profile. Both sides run once
 * untimed, then take turns for seven rounds.
 */
type Report = (line: { name: string; value: string; aim?: string }) => void

const ROUNDS = 7
const workspaceRoot = path.resolve('packages/studio/fixtures/screens')
const SCREENS = ['home', 'orders', 'calendar', 'chat', 'checkout', 'dialog', 'kanban', 'inbox']
const viewport = { width: 1440, height: 900 }
/**
 * Leaves the given array as it was; seven values give index 3, and an even count gives the upper
 * middle one.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

async function timed(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return performance.now() - start
}

export default async function (report: Report) {
  const none = () => new Response('none', { status: 404 })
  const application = await openTestApplication({ app: none, studio: none })
  const execute = executePreviewDocumentOn(offscreenPreviewSurfaces(application.platform.offscreen))
  const profile = mkdtempSync(path.join(tmpdir(), 'bench-'))
  // Chromium does not start as root with its sandbox on, so it is switched off for user id 0.
  // Where getuid does not exist, as on Windows, the comparison holds and the sandbox stays on.
  const bare = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowser(),
    chromiumSandbox: process.getuid?.() !== 0,
    viewport,
    deviceScaleFactor: 2,
    args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
  })

  const previews = () =>
    Promise.all(
      SCREENS.map(name =>
        previewWorkspace(
          { workspaceRoot, sourcePath: `screens/${name}.tsx`, viewport, vision: true },
          execute,
        ),
      ),
    )
  // This run is not timed: it supplies the documents for the screenshots and warms up the preview
  // side.
  const documents = (await previews()).map(({ document }) => document)
  const screenshots = () =>
    Promise.all(
      documents.map(async document => {
        const page = await bare.newPage()
        await page.setContent(document)
        await page.screenshot()
        await page.close()
      }),
    )
  // Warms up the bare browser in the same way before the first timed round.
  await screenshots()

  const times: { preview: number; bare: number }[] = []
  for (let round = 0; round < ROUNDS; round++)
    times.push({ preview: await timed(previews), bare: await timed(screenshots) })
  // The two medians are for display only. The reported ratio is the median of each round's own
  // ratio, so a round in which the machine was slow for both sides distorts it less.
  const [preview, screenshot] = [median(times.map(t => t.preview)), median(times.map(t => t.bare))]
  report({
    name: 'batch of 8 previews / 8 bare page screenshots',
    value: `${median(times.map(t => t.preview / t.bare)).toFixed(2)}x (${Math.round(preview)} / ${Math.round(screenshot)} ms)`,
    aim: '1.3x or less',
  })

  await bare.close()
  await application.close()
  rmSync(profile, { recursive: true, force: true })
}
