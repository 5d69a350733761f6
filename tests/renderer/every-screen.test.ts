// Every route of the application, with records of the sample company where it has some.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addressIn, EVERY_ROUTE } from './every-route.ts'
import { type Sample, startSample } from './sample-window.ts'

/** A normal window, a small one, and 200 % zoom. */
const SIZES = [
  { width: 1240, height: 720 },
  { width: 900, height: 640 },
  { width: 620, height: 360 },
]

let sample: Sample
beforeAll(async () => {
  sample = await startSample()
})
afterAll(() => sample?.close())

/** Goes to a route by way of home, so that its title can't be that of the screen before; answers the title. */
const open = (page: Page, route: string) =>
  page.evaluate(async to => {
    const titleAt = async (hash: string, isHome: boolean) => {
      location.hash = hash
      for (let tries = 0; tries < 2_500; tries++) {
        const title = [...document.querySelectorAll<HTMLElement>('main h1')].at(-1)?.textContent
        if (title && (title === 'CIC') === isHome) return title
        await new Promise(done => setTimeout(done, 20))
      }
      return null
    }
    await titleAt('/', true)
    return titleAt(to, false)
  }, route)

/** Windows that no test uses now; to open a new one for each route takes most of the time. */
const free: Awaited<ReturnType<Sample['open']>>[] = []
let opened = 0

/** Whatever turns for ever though nobody can see it: the browser draws anew for each, all day. */
const turningUnseen = (page: Page) =>
  page.evaluate(() =>
    document.getAnimations().flatMap(({ effect }) => {
      const target = effect instanceof KeyframeEffect && effect.target
      if (!target || effect.getTiming().iterations !== Number.POSITIVE_INFINITY) return []
      const isSeen = target.checkVisibility({ opacityProperty: true, visibilityProperty: true })
      return isSeen ? [] : [target.closest('button')?.textContent ?? target.outerHTML]
    }),
  )

test.concurrent.for(EVERY_ROUTE)(
  '%s opens, is never wider than its window, and rests',
  async (route, { expect }) => {
    const window = free.pop() ?? (await sample.open({ colorScheme: opened++ % 2 ? 'dark' : 'light' }))
    const { page, failures } = window
    const title = await open(page, addressIn(sample.server.server.services.store, route))
    expect(title).toMatch(/^(?!This screen stopped working)./)
    for (const size of SIZES) {
      await page.setViewportSize(size)
      // What the pane cuts off at its side can't be reached: it scrolls only downwards.
      const overflow = await page.evaluate(() =>
        [document.documentElement, document.querySelector('main')!].map(
          element => element.scrollWidth - element.clientWidth,
        ),
      )
      expect([size.width, ...overflow]).toEqual([size.width, 0, 0])
    }
    // What has only just begun to load stays unseen for a moment.
    await expect.poll(() => turningUnseen(page)).toEqual([])
    expect(failures).toEqual([])
    free.push(window)
  },
)

test('the composer of Growth leaves a post’s “Approve” in sight', async () => {
  const { page } = free.pop() ?? (await sample.open())
  await open(page, '/growth')
  await page.getByText('No social account is connected').waitFor()
  for (const width of [1100, 900]) {
    await page.setViewportSize({ width, height: 760 })
    const approve = (await page.getByRole('button', { name: 'Approve' }).boundingBox())!
    const composer = (await page.getByRole('region', { name: 'New Growth conversation' }).boundingBox())!
    expect(approve.y + approve.height).toBeLessThan(composer.y)
  }
})
