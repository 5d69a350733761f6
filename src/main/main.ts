import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import path from 'node:path'
import { movePatiently } from '@quorvane/api-server/patient-moves'
import { createChromiumPlatform, createUpdateClient, hasDisplay } from '@quorvane/desktop-platform'
import { APP_VERSION, PACKAGED } from './build-settings.ts'
import { launch } from './start/launch.ts'
import { resolveDesktopAssetPaths } from './start/launch-settings.ts'
import { groundFor } from './window/ground.ts'

movePatiently()
const mainScript = import.meta.url
/** The launcher leaves it out where there is no display. Only our own server may then say for whom agents work. */
const hasWindow = !(process.env.QUORVANE_SERVER_KEY && process.env.QUORVANE_WITHOUT_WINDOW)
if (hasWindow && !hasDisplay() && !process.env.QUORVANE_HEADLESS) {
  console.error('There is no display here, so Quorvane’s window can’t open. Start it in a desktop session.')
  process.exit(1)
}
const { resources } = resolveDesktopAssetPaths(mainScript)

const platform = createChromiumPlatform({
  packaged: PACKAGED,
  version: APP_VERSION,
  name: 'Quorvane',
  argv: process.argv.slice(2),
  ground: { light: groundFor('light'), dark: groundFor('dark') },
  hasWindow,
  updates: quit =>
    createUpdateClient({ installedFolder: path.dirname(resources), resources, version: APP_VERSION, quit }),
})

// Under `npm start` a line leads to the launcher. It says when the API server, started beside this process,
// answers; and when it breaks nobody is left to stop the rest.
const serverAnswers = process.connected ? once(process, 'message') : undefined
process.on('disconnect', () => platform.app.quit())
if (process.connected === false) platform.app.exit(1)

// A crash ends the process as ever, but the log that a founder can send names its reason.
process.on('uncaughtExceptionMonitor', error => console.error('[desktop] Quorvane crashed.', error))

launch({
  platform,
  hasWindow,
  async loadConnections() {
    const [runtime, { apiFetch, runnerFetch }] = await Promise.all([
      import('@quorvane/native-runtime'),
      import('./transport/api-fetch.ts'),
      serverAnswers,
    ])
    return { runtime, apiFetch, runnerFetch }
  },
  fetch,
  environment: process.env,
  console,
  mainScript,
  now: Date.now,
  randomId: randomUUID,
}).then(
  () => process.send?.('ready', () => {}),
  error => {
    console.error(`[desktop] ${error instanceof Error ? error.message : error}`)
    platform.app.exit(1)
  },
)
