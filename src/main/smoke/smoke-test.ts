// A packaged build checks itself without a founder: real probes in the window and in the main process, a result
// file, and an exit code.
import { existsSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { AppLifecycle, DesktopWindow } from '@quorvane/desktop-platform'
import { bundleWorkspaceEntry, reactGlobalShim, transformSync } from '@quorvane/studio'
import sharp from 'sharp'
import { PAGE_PROBE, type PageProbe } from './page-probe.ts'

/**
 * The word "ready" must survive bundling, because bundlesScreen looks for it in the finished
 * document.
 */
const SCREEN = `import { Compass } from 'lucide-react'
export default () => <main><Compass /> ready</main>
`

/** The value that each member of the result must have; the others are only reported. */
const REQUIRED = {
  bridge: true,
  canvasScripts: true,
  sessionEmpty: true,
  protocolStatus: 401,
  ipcDenied: true,
  signInRendered: true,
  nodeAbsent: true,
  bundler: true,
  images: true,
  studioScreen: true,
  studioImport: true,
  resources: true,
  packaged: true,
} as const

/**
 * Turns a probe that throws into a plain false, so that the remaining probes still run and the
 * result file names the one that failed.
 */
async function passes(probe: () => unknown): Promise<boolean> {
  try {
    return Boolean(await probe())
  } catch (error) {
    console.warn('[desktop] A smoke probe failed.', error)
    return false
  }
}

/**
 * Writes a real screen into a workspace below the data folder and bundles it from disk, so file
 * access and module resolution are tried along with the bundler.
 */
async function bundlesScreen(userData: string) {
  const workspaceRoot = path.join(userData, 'smoke-workspace')
  await mkdir(path.join(workspaceRoot, 'screens'), { recursive: true })
  await writeFile(path.join(workspaceRoot, 'screens/Home.tsx'), SCREEN)
  const { document } = await bundleWorkspaceEntry({ workspaceRoot, sourcePath: 'screens/Home.tsx' })
  return document.includes('ready')
}

/**
 * Encoding a single pixel is enough to show that the image library loads and works in this build.
 */
async function encodesImage() {
  const pixel = { width: 1, height: 1, channels: 4, background: '#fff' } as const
  return (await sharp({ create: pixel }).png().toBuffer()).length > 0
}

const finishedLoading = (window: DesktopWindow) =>
  new Promise<void>(done => {
    // Asked first, because the page may have finished loading before anyone listens for it.
    if (window.isLoading()) window.onFinishedLoading(done)
    else done()
  })

export async function runPackagedSmoke({
  window,
  app,
  userData,
  rendererPage,
}: {
  window: DesktopWindow
  app: AppLifecycle
  userData: string
  rendererPage: string
}) {
  await finishedLoading(window)
  const page = await window.runScript<PageProbe>(PAGE_PROBE)
  // The resources folder lies beside the renderer's folder: a page at /a/renderer/index.html leads
  // to /a/resources.
  const templates = path.join(
    path.dirname(rendererPage),
    '../resources/tessaloom/templates/scaffolds/manifest.json',
  )
  const result = {
    ...page,
    bundler: await passes(() =>
      transformSync('export default () => <p>ready</p>', { loader: 'tsx' }).code.includes('ready'),
    ),
    images: await passes(encodesImage),
    studioScreen: await passes(() => bundlesScreen(userData)),
    studioImport: await passes(reactGlobalShim),
    resources: existsSync(templates),
    packaged: app.packaged,
  }
  // Written before the verdict and before the exit, so a failed run also leaves its details
  // behind.
  await writeFile(path.join(userData, 'smoke-result.json'), `${JSON.stringify(result, null, 2)}\n`)
  // Compares strictly and only the members named in REQUIRED: a protocolStatus of 200 fails the
  // run, while origin can have any value.
  const passed = Object.entries(REQUIRED).every(
    ([name, value]) => result[name as keyof typeof result] === value,
  )
  app.exit(passed ? 0 : 1)
}
