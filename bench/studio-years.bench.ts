// What years of work cost the screens of the studio: each beside the same screen of a company that has none.
import { randomBytes } from 'node:crypto'
import path from 'node:path'
import { MEDIA } from '@shared/studio/media.ts'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { recordedFilm } from '../packages/api-server/testing/recorded-film.ts'
import { commitWorkspace } from '../packages/studio/workspace/checkpoints/commit.ts'
import { discoverWorkspaceScreens } from '../packages/studio/workspace/screens/discover.ts'
import { WorkspaceStore } from '../packages/studio/workspace/store/workspace-store.ts'
import { openDesign } from '../tests/open-design.ts'
import { within } from './within.ts'

/**
 * Opens two designs with the same screens, fills one of them step by step and measures how long
 * the same route takes in each. `measure` drives this: after each filling it hands both to
 * `compare`, which visits them in turn, lets `untilCalm` time the visits inside the page and
 * reports the ratio of the medians. What is filled in stays on that one design, so the order of
 * the steps counts; only the conversation is cleared in between.
 */
type Report = (line: { name: string; value: string; aim?: string }) => void
type Design = Awaited<ReturnType<typeof openDesign>>

const ROUNDS = 5
const FILMS = 300
const PICTURES = 10
const VERSIONS = 600
const SCREENS = 30

/**
 * Sorts a copy, so the caller's list keeps its order. Of five values it takes index 2; of an even
 * count it would take the upper of the two in the middle.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/**
 * Milliseconds until the screen shows what is wanted, nothing more comes, and no press is held up. A long list comes in
 * steps of about the 50 ms from which the browser calls a task long: by those alone it took 40 ms in one run, and 420 in the
 * next.
 */
const untilCalm = (page: Page, route: string, wanted: string) =>
  within(
    `a calm ${route}`,
    page.evaluate(
      async ([to, selector]) => {
        // The end of the latest work seen so far, on the page's own clock, which the entries of
        // long tasks use too. Such an entry is delivered after its task, so its end is worked out
        // and not read from the clock.
        let busyUntil = performance.now()
        const observer = new PerformanceObserver(list => {
          for (const { startTime, duration } of list.getEntries())
            busyUntil = Math.max(busyUntil, startTime + duration)
        })
        observer.observe({ entryTypes: ['longtask'] })
        const arrivals = new MutationObserver(() => {
          busyUntil = performance.now()
        })
        arrivals.observe(document.body, { childList: true, subtree: true })
        const start = performance.now()
        location.hash = to
        while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
        // The wanted element may come without a long task, so its arrival counts as work too. If
        // the start is at 1000, the element comes at 1200 and the last long task ends at 1450, the
        // loop below waits until 1950 or a little later, but the result is 450: the quiet half
        // second is not counted.
        busyUntil = Math.max(busyUntil, performance.now())
        while (performance.now() - busyUntil < 500) await new Promise(done => setTimeout(done, 50))
        observer.disconnect()
        arrivals.disconnect()
        return busyUntil - start
      },
      [route, wanted] as const,
    ),
    180_000,
  )

async function compare(
  [full, bare]: readonly [Design, Design],
  route: string,
  [wanted, wantedBare = wanted]: readonly [string, string?],
): Promise<string> {
  const times: [number[], number[]] = [[], []]
  // Six passes for five measured times. Both designs take their turn within a pass, so a slow
  // spell of the machine falls on both and not on one side of the ratio.
  for (let round = 0; round <= ROUNDS; round++)
    for (const [index, { page }] of [full, bare].entries()) {
      // A browser may hold back animation frames in a page that is not in front, and `untilCalm`
      // waits by them.
      await page.bringToFront()
      // Leaves the route first: setting the hash that is already there changes nothing, and the
      // wanted element would be found at once from the visit before.
      await untilCalm(page, '#/settings', 'h1')
      const time = await untilCalm(page, route, index ? wantedBare : wanted)
      // The first visit loads the screen's own code.
      if (round) times[index]!.push(time)
    }
  const [long, short] = [median(times[0]), median(times[1])]
  return `${(long / short).toFixed(2)} times (${long.toFixed(0)} / ${short.toFixed(0)} ms)`
}

async function addFilms({ server, founder }: Design) {
  const { client, token, workspaceSlug } = founder
  for (let film = 0; film < FILMS; film++) {
    const form = new FormData()
    form.append('file', new Blob([new Uint8Array(recordedFilm)], { type: 'video/webm' }), 'film.webm')
    form.append('kind', 'media')
    form.append('workspaceSlug', workspaceSlug)
    const headers = { authorization: `Bearer ${token}` }
    // No content type is given, because fetch writes it itself, with the boundary of the form. The
    // key in the answer ties the stored file to the title in the next call.
    const answer = await fetch(`${server.address}/upload`, { method: 'POST', body: form, headers })
    const { key, mimeType } = (await answer.json()) as { key: string; mimeType: string }
    await client.uploadMedia.mutate({ workspaceSlug, title: `Film ${film}`, storageKey: key, mimeType })
  }
}

function projectOf({ tree }: Design) {
  // For a tree at /a/b/c/d the id is c and the root of the store is /a.
  const folder = path.dirname(tree)
  return { store: new WorkspaceStore(path.resolve(folder, '../..')), id: path.basename(folder), tree }
}

/** Screenshots of a megabyte each. */
async function addPictures(design: Design) {
  const { store, id } = projectOf(design)
  for (let index = 0; index < PICTURES; index++) {
    const raw = { width: 600, height: 600, channels: 3 } as const
    // Noise hardly compresses, so the PNG stays near its 1,080,000 raw bytes.
    const png = await sharp(randomBytes(600 * 600 * 3), { raw })
      .png()
      .toBuffer()
    const dataUrl = `data:image/png;base64,${png.toString('base64')}`
    const attachments = store.saveConversationImages(id, [{ name: 'a.png', mediaType: 'image/png', dataUrl }])
    const createdAt = new Date().toISOString()
    store.appendConversation(id, {
      id: `m${index}`,
      role: 'user',
      content: 'Like this',
      createdAt,
      attachments,
    })
  }
}

function addVersions(design: Design) {
  const { store, id, tree } = projectOf(design)
  const screens = discoverWorkspaceScreens(tree, MEDIA.mobile)
  // With all 30 screens found, each version differs from the one before in one document. In
  // version 0 every screen gets 0; in version 1 the last one, at index 29, gets 30 / 30 = 1 and
  // the others keep 0. Each receipt adds 32,500 characters of review.
  for (let version = 0; version < VERSIONS; version++)
    commitWorkspace(store, id, {
      instruction: `Change ${version}`,
      receipt: JSON.stringify({ review: 'All is well. '.repeat(2500) }),
      reviewStatus: 'passed',
      screens,
      projectionDocuments: Object.fromEntries(
        screens.map(({ id }, index) => [id, `<p>${Math.floor((version + index) / SCREENS)}`]),
      ),
    })
}

export default async function measure(report: Report) {
  const screens = Object.fromEntries(Array.from({ length: SCREENS }, (_, n) => [`home-${n}`, 'home']))
  const full = await openDesign(screens)
  const bare = await openDesign(screens)
  const both = [full, bare] as const
  try {
    await addFilms(full)
    report({
      name: `Assets with ${FILMS} films / with none`,
      value: await compare(both, '#/assets', ['main li video', 'main input']),
      aim: '≤ 12 on a calm machine, with all of them drawn',
    })
    await addPictures(full)
    report({
      name: `a design conversation with ${PICTURES} pictures / with none`,
      value: await compare(both, '#/design', ['[role=log] img', '[role=log]']),
      aim: '≤ 2.5',
    })
    // The pictures would otherwise load on the same route and be counted as a cost of the
    // versions.
    const { store, id } = projectOf(full)
    store.clearConversation(id)
    addVersions(full)
    report({
      name: `Design with ${VERSIONS} versions of ${SCREENS} screens / with none`,
      value: await compare(both, '#/design', ['[data-screen]']),
      aim: '≤ 1.5',
    })
  } finally {
    await full.close()
    await bare.close()
  }
}
