// The one reading of who is signed in. It follows the pushes of the sign-in service and reads again whenever
// the window gains focus, while anything on the screen asks for it. As long as nobody knows whether there is a
// session, it asks again by itself.
import type { DesktopBridge } from '@shared/bridge.ts'
import type { PublicSession } from '@shared/session.ts'
import { unwrapIpcError } from './errors.ts'

export interface SessionAnswer {
  data: PublicSession | null
  /** Until the first answer. */
  isPending: boolean
  error: Error | null
}

const RETRY_MS = 3_000

const UNREAD: SessionAnswer = { data: null, isPending: true, error: null }

export function createSessionReader(auth: () => DesktopBridge['auth']) {
  let answer = UNREAD
  let latest = 0
  let stop: (() => void) | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  const listeners = new Set<() => void>()

  const write = (next: SessionAnswer) => {
    answer = next
    for (const listener of listeners) listener()
  }

  async function read() {
    const turn = ++latest
    clearTimeout(timer)
    try {
      const data = await auth().getSession()
      if (turn === latest) write({ data, isPending: false, error: null })
    } catch (cause) {
      if (turn !== latest) return
      const error = unwrapIpcError(cause instanceof Error ? cause : null, 'Quorvane could not connect.')
      write({ data: answer.data, isPending: false, error })
      if (!answer.data) timer = setTimeout(read, RETRY_MS)
    }
  }

  function start() {
    const removePush = auth().onChanged(data => {
      // An answer still on its way was given before this change.
      latest += 1
      clearTimeout(timer)
      write({ data, isPending: false, error: null })
    })
    window.addEventListener('focus', read)
    void read()
    return () => {
      removePush()
      window.removeEventListener('focus', read)
      latest += 1
      clearTimeout(timer)
      answer = UNREAD
    }
  }

  return {
    read,
    get: () => answer,
    subscribe(listener: () => void) {
      listeners.add(listener)
      if (listeners.size === 1) stop = start()
      return () => {
        listeners.delete(listener)
        if (listeners.size === 0) stop?.()
      }
    },
  }
}
