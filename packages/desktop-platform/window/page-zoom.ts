// The browser's own zoom, the one that its keys change and that it remembers, answers to nothing but those keys and
// to extensions. So the first zoom from the menu loads an extension that does nothing by itself.
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Browser } from '../browser/browser.ts'
import type { DevToolsSession } from '../browser/devtools.ts'
import type { CommandPlace } from './command-place.ts'

const MANIFEST = {
  manifest_version: 3,
  name: 'Zoom',
  version: '1',
  background: { service_worker: 'zoom.js' },
}
const STEPS = [0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5]

const ZOOM = `async (command, steps) => {
  const [tab] = await chrome.tabs.query({})
  const now = await chrome.tabs.getZoom(tab.id)
  const next = command === 'zoomIn' ? steps.find(step => step > now + .01) : steps.findLast(step => step < now - .01)
  await chrome.tabs.setZoom(tab.id, command === 'resetZoom' ? 1 : (next ?? now))
}`

const workers = new WeakMap<Browser, Promise<DevToolsSession>>()

async function openWorker(browser: Browser, folder: string): Promise<DevToolsSession> {
  mkdirSync(folder, { recursive: true })
  writeFileSync(path.join(folder, 'manifest.json'), JSON.stringify(MANIFEST))
  writeFileSync(path.join(folder, 'zoom.js'), '')
  const { id } = await browser.devtools.send('Extensions.loadUnpacked', { path: folder })
  for (let attempt = 0; attempt < 50; attempt++) {
    const { targetInfos } = await browser.devtools.send('Target.getTargets', { filter: [{}] })
    const worker = targetInfos.find(({ url }) => url.startsWith(`chrome-extension://${id}/`))
    if (worker) {
      const { targetId } = worker
      const { sessionId } = await browser.devtools.send('Target.attachToTarget', { targetId, flatten: true })
      const session = browser.pipe.session(sessionId)
      // A worker that has only just started may drop its first question.
      const answer = session.send('Runtime.evaluate', {
        expression: 'chrome.tabs.query({})',
        awaitPromise: true,
      })
      const ready = await Promise.race([
        answer.then(({ exceptionDetails }) => !exceptionDetails),
        sleep(300, false),
      ])
      if (ready) return session
      await browser.devtools.send('Target.detachFromTarget', { sessionId })
    }
    await sleep(20)
  }
  throw new Error('The page could not be zoomed.')
}

export async function zoomPage(
  command: 'resetZoom' | 'zoomIn' | 'zoomOut',
  { browser, profile }: CommandPlace,
): Promise<void> {
  // Held open, it does not fall asleep.
  const worker = workers.get(browser) ?? openWorker(browser, path.join(profile, 'quorvane-zoom'))
  workers.set(browser, worker)
  worker.catch(() => workers.delete(browser))
  const session = await worker
  await session.send('Runtime.evaluate', {
    expression: `(${ZOOM})(${JSON.stringify(command)}, ${JSON.stringify(STEPS)})`,
    awaitPromise: true,
  })
}
