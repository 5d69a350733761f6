// The design canvas under a founder's hands: a large project against its own pictures, moved by plain CSS.
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { CDPSession, Frame, Page } from 'playwright-core'
import sharp from 'sharp'
import { until } from '../packages/api-server/testing/test-server.ts'
import { startTestAgents, type TestAgents } from '../packages/native-runtime/testing/test-agents.ts'
import { openDesign } from '../tests/open-design.ts'

type Report = (line: { name: string; value: string; aim?: string }) => void
type Design = Awaited<ReturnType<typeof openDesign>>

const SCREENS = 150
const ROUNDS = 3
/**
 * Screen number 23 is of kind 3, "settings": the kinds repeat every ten, so 150 screens show each
 * of them 15 times.
 */
const KINDS = 'home inbox profile settings chat calendar checkout login player kanban'.split(' ')
const FRAME_MS = 1000 / 60
/**
 * At 60 steps a second, a gesture takes two seconds.
 */
const STEPS = 120
const REPLACEMENTS = 5

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

interface Wheel {
  deltaX: number
  deltaY: number
  /** As the browser counts them: 2 is Control. */
  modifiers: number
}
/**
 * Every step moves the board, so a frame that shows no new place is a frame lost. Both gestures
 * turn back on themselves: after 60 steps their movements add up to nothing, and after 120 the
 * board is about where it began, ready for the next round.
 */
const GESTURES: Record<string, (step: number) => Wheel> = {
  pan: step => ({ deltaX: step % 30 < 15 ? 4 : -4, deltaY: step % 60 < 30 ? 12 : -12, modifiers: 0 }),
  zoom: step => ({ deltaX: 0, deltaY: step % 60 < 30 ? -4 : 4, modifiers: 2 }),
}

/** What moves, and where it is drawn. */
interface Board {
  page: Page
  devtools: CDPSession
  frame: Frame
  moving: string
}

/**
 * What one run of a gesture gives. The longest is the widest gap between two frames in
 * milliseconds, whether or not the board moved in them.
 */
interface Smoothness {
  /** Frames a second that showed a new place. */
  rate: number
  longest: number
}

/**
 * Plays a gesture on a board and judges it from inside the page: a loop notes at every frame the
 * time and the transform of the moving element. The page must be in front, as a browser holds back
 * the frames of hidden ones.
 */
async function move({ page, devtools, frame, moving }: Board, gesture: (step: number) => Wheel) {
  await page.bringToFront()
  await frame.evaluate(selector => {
    const board = document.querySelector<HTMLElement>(selector)!
    const seen: { at: number; place: string }[] = []
    const look = (at: number) => {
      seen.push({ at, place: board.style.transform })
      // The number of the next frame is stored anew each time, so that the loop can be cancelled
      // from the second call into the page.
      Object.assign(window, { seen, looking: requestAnimationFrame(look) })
    }
    requestAnimationFrame(look)
  }, moving)
  const turns: Promise<unknown>[] = []
  const start = performance.now()
  for (let step = 0; step < STEPS; step++) {
    // Counted from the start and not from the step before, so that late timers do not add up. A
    // step that is already late goes out at once.
    await wait(Math.max(0, start + step * FRAME_MS - performance.now()))
    const event = { type: 'mouseWheel', x: 900, y: 500, ...gesture(step) } as const
    // Not awaited here. A slow page would otherwise slow down the gesture too and hide that it
    // cannot keep up.
    turns.push(devtools.send('Input.dispatchMouseEvent', event))
  }
  await Promise.all(turns)
  return frame.evaluate((): Smoothness => {
    const { seen, looking } = window as unknown as { seen: { at: number; place: string }[]; looking: number }
    cancelAnimationFrame(looking)
    const gaps = seen.slice(1).map(({ at }, index) => at - seen[index]!.at)
    // Counts frames whose place differs from the frame before. 121 frames over two seconds with
    // 114 new places are 57 a second.
    const moved = seen.filter(({ place }, index) => index > 0 && place !== seen[index - 1]!.place)
    const seconds = (seen.at(-1)!.at - seen[0]!.at) / 1000
    return { rate: moved.length / seconds, longest: Math.max(...gaps) }
  })
}

const canvasFrame = (page: Page) => page.frames().findLast(frame => frame.parentFrame() === page.mainFrame())!

/** The same screens as pictures at the same places, with as little code as a pan and a zoom need. */
async function openPictures({ page, tree }: Design): Promise<Board> {
  // The project's id is the part of the path from "set-" to the next slash.
  const projectId = /set-[^/]+/.exec(tree)![0]
  const figures = await page.locator('[data-screen]').evaluateAll(found =>
    found.map(figure => {
      const { left, top, width } = (figure as HTMLElement).style
      const { height } = figure.querySelector<HTMLElement>(':scope > [style*=height]')!.style
      return { id: figure.getAttribute('data-screen')!, style: { left, top, width, height } }
    }),
  )
  const pictures = await page.context().newPage()
  await pictures.setViewportSize({ width: 390, height: 844 })
  const sources: string[] = []
  // The first ten screens are enough, one of each kind. The pictures below repeat them with index
  // % 10, which relies on the figures standing in the order in which the kinds were dealt out.
  for (const { id } of figures.slice(0, KINDS.length)) {
    const document = await page.evaluate(`desktop.studio.readPage('${projectId}', '${id}')`)
    await pictures.setContent(String(document).replace(/<meta http-equiv[^>]*>/i, ''))
    sources.push(`data:image/png;base64,${(await pictures.screenshot()).toString('base64')}`)
  }
  // Back from the telephone's size to that of the application's window, so that both boards are
  // drawn on the same area.
  await pictures.setViewportSize(page.viewportSize()!)
  // The pictures get a canvas at the very place of the real one, so the wheel at 900, 500 meets
  // the same point of both.
  const { x, y, width, height } = (await page.getByRole('region', { name: 'Feature canvas' }).boundingBox())!
  await pictures.setContent(`<style>
    #canvas { position: absolute; left: ${x}px; top: ${y}px; width: ${width}px; height: ${height}px; overflow: clip }
    #board { position: absolute; transform-origin: 0 0 }
    img { position: absolute }
  </style><div id="canvas"><div id="board"></div></div>`)
  await pictures.evaluate(
    ([figures, sources]) => {
      const canvas = document.getElementById('canvas')!
      const board = document.getElementById('board')!
      figures.forEach(({ style }, index) => {
        const picture = board.appendChild(new Image())
        picture.src = sources[index % sources.length]!
        Object.assign(picture.style, style)
      })
      let [x, y, scale] = [0, 0, 1]
      let painting = 0
      const paint = () => {
        board.style.transform = `translate(${x}px, ${y}px) scale(${scale})`
      }
      Object.assign(window, {
        show(...view: [number, number, number]) {
          ;[x, y, scale] = view
          paint()
        },
      })
      // Zooming keeps the point under the pointer where it is. With x = 0, the pointer at 100 and
      // a factor of 2, x becomes 100 - 100 × 2 = -100, and what stood at 100 is drawn at -100 +
      // 200 = 100 again.
      const turn = (event: WheelEvent) => {
        event.preventDefault()
        const box = canvas.getBoundingClientRect()
        const [px, py] = [event.clientX - box.left, event.clientY - box.top]
        const factor = event.ctrlKey ? Math.exp(-event.deltaY / 100) : 1
        if (event.ctrlKey) [x, y, scale] = [px - (px - x) * factor, py - (py - y) * factor, scale * factor]
        else [x, y] = [x - event.deltaX, y - event.deltaY]
        // Several turns of the wheel within one frame lead to one painting, with the last view.
        cancelAnimationFrame(painting)
        painting = requestAnimationFrame(paint)
      }
      // Must not be passive: a passive listener cannot prevent the default, and the browser would
      // scroll or zoom the page itself.
      canvas.addEventListener('wheel', turn, { passive: false })
    },
    [figures, sources] as const,
  )
  const devtools = await page.context().newCDPSession(pictures)
  return { page: pictures, devtools, frame: pictures.mainFrame(), moving: '#board' }
}

/** Where the canvas stands now, for the pictures to stand there too. */
const viewOf = (page: Page) =>
  canvasFrame(page).evaluate(() =>
    [...document.body.style.transform.matchAll(/-?[\d.]+(?=px|\))/g)].map(([number]) => Number(number)),
  )

async function compareMoves(design: Design, report: Report) {
  const { page } = design
  const pictures = await openPictures(design)
  const devtools = await page.context().newCDPSession(page)
  // In the real canvas the body of its frame carries the transform, in the pictures it is #board.
  const canvas: Board = { page, devtools, frame: canvasFrame(page), moving: 'body' }
  for (const zoom of ['25%', '100%']) {
    await page.bringToFront()
    // First to a known view, since the gestures before may have left the canvas a little
    // elsewhere.
    await page.getByRole('button', { name: 'Fit all' }).click()
    await page.getByRole('button', { name: zoom, exact: true }).click()
    await wait(1000)
    const view = await viewOf(page)
    // The list turns into the arguments: "translate(12px, -40px) scale(0.25)" becomes
    // show(12,-40,0.25).
    await pictures.page.evaluate(`show(${view})`)
    for (const [name, gesture] of Object.entries(GESTURES)) {
      const ours: Smoothness[] = []
      const bare: Smoothness[] = []
      // The two take turns, so that a slow moment of the machine does not fall on one of them
      // alone.
      for (let round = 0; round < ROUNDS; round++) {
        ours.push(await move(canvas, gesture))
        bare.push(await move(pictures, gesture))
      }
      const rate = (runs: Smoothness[]) => median(runs.map(run => run.rate))
      const longest = (runs: Smoothness[]) => `${median(runs.map(run => run.longest)).toFixed(0)} ms`
      report({
        name: `${name} ${SCREENS} screens at ${zoom}: frames / of their bare pictures`,
        value: `${(rate(ours) / rate(bare)).toFixed(2)} × (${rate(ours).toFixed(0)} a second, longest ${longest(ours)}; bare ${rate(bare).toFixed(0)}, ${longest(bare)})`,
        aim: '≥ 0.95 ×',
      })
    }
  }
  await pictures.page.close()
}

const drawnPage = (page: Page) => page.frameLocator('iframe[title=Page]').last()

/** A screen in sight that greets Ada, and the file that draws it. */
async function findHome({ page, tree }: Design) {
  await page.getByRole('button', { name: 'Fit all' }).click()
  await page.getByRole('button', { name: '25%', exact: true }).click()
  await wait(1000)
  const canvas = (await page.getByRole('region', { name: 'Feature canvas' }).boundingBox())!
  for (const figure of await page.getByRole('figure', { name: /^Home/ }).all()) {
    const box = (await figure.boundingBox())!
    // Skips a screen whose top lies above the canvas or whose middle lies below its end, as there
    // would be too little of it to judge.
    if (box.y < canvas.y || box.y + box.height / 2 > canvas.y + canvas.height) continue
    // The number in the label is also the one in the file's name: a Home with 10 is drawn by
    // screens/home-10.tsx.
    const number = /\d+/.exec((await figure.getAttribute('aria-label'))!)![0]
    return { box, file: path.join(tree, `screens/home-${number}.tsx`) }
  }
  throw new Error('No such screen is in sight.')
}
type Home = Awaited<ReturnType<typeof findHome>>

/** What the window shows of a screen while its file changes again and again. */
async function compareReplaced(page: Page, { box, file }: Home, report: Report) {
  // Where it greets: above is the telephone's own clock, which stands before any screen.
  const region = {
    left: Math.round(box.x),
    top: Math.round(box.y + box.height * 0.1),
    width: Math.round(box.width),
    height: Math.round(box.height * 0.3),
  }
  const pictures: Buffer[] = []
  const devtools = await page.context().newCDPSession(page)
  devtools.on('Page.screencastFrame', ({ data, sessionId }) => {
    pictures.push(Buffer.from(data, 'base64'))
    // The browser sends further pictures only when it hears that the earlier ones have arrived.
    // Without the answer the recording would stop after a few.
    void devtools.send('Page.screencastFrameAck', { sessionId })
  })
  await devtools.send('Page.startScreencast', { format: 'jpeg', quality: 80 })
  const source = readFileSync(file, 'utf8')
  const delays: number[] = []
  // Each version is made from the original text, as the greeting to be replaced is gone from the
  // file after the first.
  for (let version = 0; version < REPLACEMENTS; version++) {
    const words = `Version ${version}`
    const start = performance.now()
    writeFileSync(file, source.replace('Good morning, Ada', words))
    const shown = page.locator('iframe[title=Page]')
    await drawnPage(page).getByText(words).waitFor()
    // During a change the old page and the new one may both be there. The change is over when a
    // single one is left.
    await until(async () => (await shown.count()) === 1, 'the old page to leave')
    delays.push(performance.now() - start)
  }
  await devtools.send('Page.stopScreencast')
  const spreads = await Promise.all(
    pictures.map(async picture => {
      const { channels } = await sharp(picture).extract(region).stats()
      return channels[0]!.stdev
    }),
  )
  // An empty area has nearly one colour, so its values hardly spread; words on a ground spread
  // widely. With 40 as the widest spread, a picture below 10 counts as blank.
  const blank = spreads.filter(spread => spread < Math.max(...spreads) / 4).length
  report({
    name: `${REPLACEMENTS} replaced documents: frames without the screen`,
    value: `${blank} of ${pictures.length} (from file to canvas ${median(delays).toFixed(0)} ms)`,
    aim: '0',
  })
}

/**
 * From each press to its drawn letter, while the designer's real tool changes the project: all that holds a key up,
 * without the wait for the display's next frame.
 */
async function typeWhileDesigning(page: Page, { file }: Home, agents: TestAgents, report: Report) {
  // The number changes with each version, so that every write really alters the screen.
  const writes = Array.from({ length: 150 }, (_, version) => ({
    write: file,
    content: `export default () => <main style={{ padding: 80 }}>Warmth ${version}</main>`,
    after: 500,
  }))
  const read = { tool: 'Read', input: { file_path: file } }
  agents.model.on('Warmer, please', read, ...writes)
  const composer = page.getByRole('textbox', { name: 'Message' })
  await composer.fill('Warmer, please')
  await page.keyboard.press('Control+Enter')
  // The first version on the screen shows that the turn is at work. Keys pressed earlier would be
  // measured in a quiet window.
  await drawnPage(page)
    .getByText(/Warmth/)
    .waitFor({ timeout: 120_000 })
  await page.evaluate(() => {
    const work: number[] = []
    let pressed = 0
    // Listens in the capturing phase, ahead of the handlers further down, and takes the time of
    // the event itself, so that waiting for a busy page counts as well.
    addEventListener(
      'keydown',
      event => {
        pressed = event.timeStamp
      },
      true,
    )
    addEventListener('input', () => {
      const handled = performance.now() - pressed
      requestAnimationFrame(() => {
        const frame = performance.now()
        // A message posted from a frame's callback is handled after that frame's layout and
        // painting. Pressed at 100, put in at 104, frame at 112, message at 117: that is 4 + 5 = 9
        // ms, and the 8 ms of waiting for the frame stay out.
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => work.push(handled + performance.now() - frame)
        port2.postMessage(null)
      })
    })
    Object.assign(window, { work })
  })
  // 105 keys, one about every 60 ms, which is over six seconds of typing.
  await composer.pressSequentially('and a little calmer, '.repeat(5), { delay: 60 })
  const work = await page.evaluate(() => (window as unknown as { work: number[] }).work)
  const within = work.toSorted((a, b) => a - b)[Math.floor(work.length * 0.95)]!
  report({
    name: 'a key in the conversation while a turn streams',
    value: `${median(work).toFixed(1)} ms, 19 of 20 within ${within.toFixed(0)} ms, longest of ${work.length} ${Math.max(...work).toFixed(0)} ms`,
    aim: '< 16 ms',
  })
}

export default async function measure(report: Report) {
  // The agents come first, because the application needs their search path when it opens.
  const agents = await startTestAgents()
  const screens = Array.from({ length: SCREENS }, (_, index) => KINDS[index % KINDS.length]!)
  const design = await openDesign(
    Object.fromEntries(screens.map((kind, index) => [`${kind}-${index}`, kind])),
    { PATH: agents.searchPath },
  )
  try {
    await design.page.setViewportSize({ width: 1440, height: 900 })
    await design.page.getByText('Rendering screen…').first().waitFor({ state: 'detached' })
    await compareMoves(design, report)
    // After the moves, since they change the view, and the place found here must hold for the
    // recording.
    const home = await findHome(design)
    await compareReplaced(design.page, home, report)
    await typeWhileDesigning(design.page, home, agents, report)
  } finally {
    await design.close()
    await agents.close()
  }
}
