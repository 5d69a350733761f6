// Screens to documents: the bundler beside plain esbuild, and one page document beside a frame for each screen.
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type BuildOptions, build, context } from 'esbuild'
import type { Page } from 'playwright-core'
import { bundleWorkspaceEntry } from '../packages/studio/bundle/bundle-workspace-entry.ts'
import { bundlePageEntry } from '../packages/studio/page-document/bundle-page-entry.ts'
import { launchPlainBrowser } from '../tests/plain-browser.ts'
import { within } from './within.ts'

/**
 * Measures bundling and canvas speed on a temporary copy of the fixture screens, which is removed
 * even when a step fails. The first part times an edited screen through the studio's bundler, a
 * fresh esbuild and a kept esbuild context. The second counts pictures a second while the view
 * moves, for one page document with 150 screens and for a board of 20 iframes. They run in this
 * order on the same copy, so the login screen on the canvas is the one that the last bundling
 * round wrote.
 */
type Report = (line: { name: string; value: string; aim?: string }) => void

const FIXTURES = path.resolve('packages/studio/fixtures/screens')
const ROUNDS = 21
const SCREENS = [
  'home',
  'settings',
  'chat',
  'profile',
  'calendar',
  'checkout',
  'login',
  'map',
  'player',
  'orders',
]

/**
 * Sorts the caller's array in place and takes the element at half its length: index 10 of 21,
 * index 1 of 3. An even count gives the upper of the two middle values, and the array must not be
 * empty.
 */
const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!
const ms = (time: number) => `${time.toFixed(0)} ms`

export default async function measure(report: Report) {
  const project = mkdtempSync(path.join(tmpdir(), 'quorvane-bench-'))
  cpSync(FIXTURES, project, { recursive: true })
  try {
    await measureBundling(project, report)
    await measureCanvas(project, report)
  } finally {
    rmSync(project, { recursive: true, force: true })
  }
}

async function measureBundling(workspaceRoot: string, report: Report) {
  const sourcePath = 'screens/login.tsx'
  // The entry mounts the screen just as a small application would. The result stays in memory, but
  // esbuild still needs an output path because the screen imports a stylesheet. The copy lies in
  // the system's temporary folder, so nodePaths points to the packages under the current
  // directory, which therefore has to be the repository root.
  const plain = {
    stdin: {
      contents: `import { createElement } from 'react'
        import { createRoot } from 'react-dom/client'
        import Screen from './${sourcePath}'
        createRoot(document.getElementById('root')).render(createElement(Screen))`,
      resolveDir: workspaceRoot,
    },
    nodePaths: [path.resolve('node_modules')],
    outdir: '/out',
    bundle: true,
    write: false,
    minify: true,
    format: 'iife',
    jsx: 'automatic',
  } satisfies BuildOptions
  // Keeps esbuild's state between rebuilds, while build() starts anew each time; it holds
  // resources until dispose().
  const kept = await context(plain)
  const ways = {
    fresh: () => build(plain),
    kept: () => kept.rebuild(),
    studio: () => bundleWorkspaceEntry({ workspaceRoot, sourcePath }),
  }
  const times: Record<keyof typeof ways, number[]> = { fresh: [], kept: [], studio: [] }
  // Runs 22 rounds, 0 to 21. Round 0 warms up all three ways and is not recorded, which leaves 21
  // times for each.
  for (let round = 0; round <= ROUNDS; round++) {
    for (const way of ['fresh', 'kept', 'studio'] as const) {
      // Each build sees an edited screen.
      const text = `export default () => <h1>${way} ${round}</h1>\nimport '../components/reset.css'`
      writeFileSync(path.join(workspaceRoot, sourcePath), text)
      // The clock starts after the edit is on disk, so writing the file is not part of the time.
      const start = performance.now()
      await ways[way]()
      if (round) times[way].push(performance.now() - start)
    }
  }
  await kept.dispose()
  const [fresh, keptTime, studio] = [middle(times.fresh), middle(times.kept), middle(times.studio)]
  report({
    name: 'bundle an edited screen, over plain esbuild',
    value: `${(studio / fresh).toFixed(2)} ×`,
    aim: '≤ 2 ×',
  })
  report({ name: 'the same in time', value: ms(studio), aim: '≤ 30 ms' })
  report({ name: 'plain esbuild, fresh / with a kept context', value: `${ms(fresh)} / ${ms(keptTime)}` })
}

async function measureCanvas(workspaceRoot: string, report: Report) {
  const sources = SCREENS.map(name => `screens/${name}.tsx`)
  // Ten documents are bundled once and shared by both sides, so the bundling does not enter the
  // frame rates.
  const documents = await Promise.all(
    sources.map(sourcePath => bundleWorkspaceEntry({ workspaceRoot, sourcePath })),
  )
  // Lays screens out in rows of 15. Steps of 430 and 900 around a 390 by 844 screen leave gaps of
  // 40 and 56. Place 16 lands at x 430, y 900 and shows source 6, 'login', since the ten sources
  // repeat.
  const placed = (count: number) =>
    Array.from({ length: count }, (_, place) => ({
      id: `s${place}`,
      name: `Screen ${place}`,
      sourcePath: sources[place % sources.length]!,
      x: (place % 15) * 430,
      y: Math.floor(place / 15) * 900,
      width: 390,
      height: 844,
      device: { platform: 'ios' },
      document: documents[place % sources.length]!.document,
    }))
  // The 150 screens fill ten rows; the last starts at 8100 and ends at 8944, which fits the height
  // of 9000.
  const { document } = await bundlePageEntry({
    workspaceRoot,
    layout: { width: 15 * 430, height: 9000 },
    screens: placed(150).map(screen => ({ ...screen, document: () => screen.document })),
  })
  const browser = await launchPlainBrowser()
  try {
    const viewport = { width: 1440, height: 900 }
    const onePage = await browser.newPage({ viewport })
    // Without allow-same-origin the frame has an origin of its own, so the outer page cannot reach
    // into its document and moves the view by message.
    await onePage.setContent(
      '<body style="margin:0"><iframe sandbox="allow-scripts" style="border:0;width:100vw;height:100vh">',
    )
    await onePage.evaluate(`document.querySelector('iframe').srcdoc = ${JSON.stringify(document)}`)
    const frames = await browser.newPage({ viewport })
    await frames.setContent(
      '<body style="margin:0;overflow:hidden"><div id="board" style="position:relative;transform-origin:0 0">',
    )
    // The script reaches the board by its element id, which browsers offer as a global name.
    // Twenty screens take one full row and five places of the next.
    await frames.evaluate(`for (const { x, y, document: text } of ${JSON.stringify(placed(20))}) {
      const frame = document.createElement('iframe')
      frame.sandbox = 'allow-scripts'
      frame.style = 'position:absolute;border:0;width:390px;height:844px;left:' + x + 'px;top:' + y + 'px'
      frame.srcdoc = text
      board.append(frame)
    }`)
    // Setting srcdoc returns before the documents have loaded, so this wait gives both pages time
    // to load and come to rest before the counting.
    await new Promise(resolve => setTimeout(resolve, 4000))

    // Expressions that run inside the page, where time is the milliseconds since counting began.
    // After one second the pan stands at x -1000, y -500. The zoom swings between 0.2 and 1 and
    // first reaches full size after about 1100 ms.
    const moves = {
      pan: '{ x: -time, y: -time / 2, scale: 1 }',
      zoom: '{ x: 0, y: 0, scale: 0.2 + 0.8 * Math.abs(Math.sin(time / 700)) }',
    }
    for (const [move, view] of Object.entries(moves)) {
      const rates: Record<'page' | 'frames', number[]> = { page: [], frames: [] }
      for (let round = 0; round < 3; round++) {
        // A page in the background can get fewer animation frames, so each side is brought to the
        // front before its count.
        await onePage.bringToFront()
        rates.page.push(
          await frameRate(
            onePage,
            view,
            "frames[0].postMessage({ type: 'quorvane:canvas-view', ...view }, '*')",
          ),
        )
        await frames.bringToFront()
        const transform =
          "board.style.transform = 'translate(' + view.x + 'px,' + view.y + 'px) scale(' + view.scale + ')'"
        rates.frames.push(await frameRate(frames, view, transform))
      }
      const [page, single] = [middle(rates.page), middle(rates.frames)]
      // A ratio above 1 means that the page document showed more pictures: 60 against 40 gives
      // 1.50.
      report({
        name: `${move}: 150 screens in one page document, over 20 frames`,
        value: `${(page / single).toFixed(2)} × (${page.toFixed(0)} / ${single.toFixed(0)} a second)`,
        aim: '≥ 1 ×',
      })
    }
  } finally {
    await browser.close()
  }
}

/** Pictures a second, the slowest of the canvas and the documents on it, while the view moves for two seconds. */
async function frameRate(page: Page, view: string, show: string): Promise<number> {
  // Builds the text of a script that runs body on each animation frame and stops at the first one
  // past two seconds. It divides by the time that really passed: 121 pictures in 2016 ms are 60 a
  // second.
  const count = (body: string) => `new Promise(done => {
    const start = performance.now()
    let pictures = 0
    const next = () => {
      const time = performance.now() - start
      pictures++
      ${body}
      if (time < 2000) requestAnimationFrame(next)
      else done(pictures / (time / 1000))
    }
    requestAnimationFrame(next)
  })`
  // The list of frames includes the main one, so a length of 2 means a page with a single iframe,
  // and that frame is counted as well. The board with its 20 iframes has 21 and is counted from
  // outside only.
  const inside = page.frames().length === 2 ? [page.frames()[1]!.evaluate<number>(count(''))] : []
  const outside = page.evaluate<number>(count(`const view = ${view}; ${show}`))
  // Both counts run at the same time, over the same movement, and the lower one stands for what a
  // viewer sees.
  return Math.min(...(await within('pictures of a moving view', Promise.all([outside, ...inside]))))
}
