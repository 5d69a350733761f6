import { randomUUID } from 'node:crypto'
import { createChromiumPlatform } from '@quorvane/desktop-platform'
import * as runtime from '@quorvane/native-runtime'
import { launch } from './start/launch.ts'
import { apiFetch } from './transport/api-fetch.ts'

const platform = await createChromiumPlatform()
await launch({
  platform,
  runtime,
  apiFetch,
  fetch,
  environment: process.env,
  mainScript: import.meta.url,
  now: Date.now,
  randomId: randomUUID,
}).catch(error => {
  console.error(`[desktop] ${error instanceof Error ? error.message : error}`)
  platform.app.exit(1)
})
