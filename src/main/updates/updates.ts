import type { UpdateClient } from '@quorvane/desktop-platform'
import type { UpdateState } from '@shared/updates.ts'
import type { DesktopGate } from '../security/gate.ts'
import type { ApplicationWindow } from '../window/application-window.ts'

export const UPDATE_CHECK_INITIAL_MS = 30_000
export const UPDATE_CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000

export function registerDesktopUpdates(deps: {
  gate: DesktopGate
  client: UpdateClient
  feedUrl: string
  appVersion: string
  window: ApplicationWindow
  mayInstall(): boolean
  now(): number
}) {
  const { client, gate } = deps
  let state: UpdateState = { status: 'idle' }
  let downloading: Promise<UpdateState> | null = null

  function become(next: UpdateState): UpdateState {
    state = next
    deps.window.push('updates:onChanged', state)
    return state
  }

  function requireFeed() {
    if (!client.supported) throw new Error('Updates are available in the installed app.')
    const { protocol, username, password } = new URL(deps.feedUrl)
    if (protocol !== 'https:' || username || password) throw new Error('Updates require an HTTPS feed.')
  }

  async function readFeed(): Promise<UpdateState> {
    const checkedAt = () => new Date(deps.now()).toISOString()
    try {
      requireFeed()
      const { available, version } = await client.check(deps.feedUrl)
      if (!available) return { status: 'idle', checkedAt: checkedAt() }
      return { status: 'available', checkedAt: checkedAt(), ...(version ? { nextVersion: version } : {}) }
    } catch (error) {
      console.warn(`[desktop] Update check failed: ${error}`)
      return {
        status: 'error',
        message: 'Could not check for an update. Try again.',
        checkedAt: checkedAt(),
      }
    }
  }

  async function check(): Promise<UpdateState> {
    if (!client.supported) {
      return become({
        status: 'error',
        message: 'Updates apply to the installed app, not a development or local test build.',
      })
    }
    if (state.status === 'downloaded') return state
    become({ ...state, status: 'checking' })
    const found = await readFeed()
    // A download may have ended meanwhile, and it is worth more than this answer.
    return isDownloaded() ? state : become(found)
  }
  const isDownloaded = () => state.status === 'downloaded'

  async function fetchUpdate(): Promise<UpdateState> {
    try {
      requireFeed()
      await client.download()
      return become({ ...state, status: 'downloaded' })
    } catch (error) {
      console.warn(`[desktop] Update download failed: ${error}`)
      return become({ ...state, status: 'error', message: 'The update could not be downloaded.' })
    }
  }

  /** One download at a time, however often it is asked for. */
  function download(): Promise<UpdateState> {
    downloading ??= fetchUpdate().finally(() => {
      downloading = null
    })
    return downloading
  }

  gate.handleDesktopIpc('updates:status', [], () => ({
    ...state,
    version: deps.appVersion,
    supported: client.supported,
  }))
  gate.handleDesktopIpc('updates:check', [], check)
  gate.handleDesktopIpc('updates:download', [], async () => {
    if (state.status !== 'available') throw new Error('Check for an available update first.')
    const { status, message } = await download()
    if (status === 'error') throw new Error(message)
  })
  gate.handleDesktopIpc('updates:install', [], () => {
    if (state.status !== 'downloaded') throw new Error('Download the update first.')
    if (!deps.mayInstall()) {
      throw new Error('Finish or stop your active work before installing the update.')
    }
    client.quitAndInstall()
  })

  return {
    check,
    state: () => state,
    /** Begins the scheduled checks, which also download what they find; gives the function that ends them. */
    start(): () => void {
      if (!client.supported) return () => {}
      const scheduled = async () => {
        if ((await check()).status === 'available') await download()
      }
      const first = setTimeout(scheduled, UPDATE_CHECK_INITIAL_MS)
      const later = setInterval(scheduled, UPDATE_CHECK_INTERVAL_MS)
      return () => {
        clearTimeout(first)
        clearInterval(later)
      }
    },
  }
}
