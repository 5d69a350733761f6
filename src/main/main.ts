import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { createChromiumPlatform, createUpdateClient } from '@quorvane/desktop-platform'
import { APP_VERSION, PACKAGED } from './build-settings.ts'
import { launch } from './start/launch.ts'
import { resolveDesktopAssetPaths } from './start/launch-settings.ts'
import { groundFor } from './window/ground.ts'

const mainScript = import.meta.url
const { resources } = resolveDesktopAssetPaths(mainScript)

const platform = createChromiumPlatform({
  packaged: PACKAGED,
  version: APP_VERSION,
  name: 'Quorvane',
  resources,
  argv: process.argv.slice(2),
  ground: { light: groundFor('light'), dark: groundFor('dark') },
  updates: quit =>
    createUpdateClient({ installedFolder: path.dirname(resources), resources, version: APP_VERSION, quit }),
})

// The line to `npm start`, where that started this process: without it nobody is left to stop the rest.
process.on('disconnect', () => platform.app.quit())

launch({
  platform,
  async loadConnections() {
    const [runtime, { apiFetch }] = await Promise.all([
      import('@quorvane/native-runtime'),
      import('./transport/api-fetch.ts'),
    ])
    return { runtime, apiFetch }
  },
  fetch,
  environment: process.env,
  console,
  mainScript,
  now: Date.now,
  randomId: randomUUID,
}).catch(error => {
  console.error(`[desktop] ${error instanceof Error ? error.message : error}`)
  platform.app.exit(1)
})
