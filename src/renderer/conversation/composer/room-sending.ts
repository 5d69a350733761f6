// How every agent's room sends, stops and sends again. A send is late once it was stopped or another
// conversation is open: it then delivers nothing more. What was delivered by then leaves its draft all the same,
// unless it was stopped.
import { useEffect, useRef, useState } from 'react'
import { useFailure } from '../../data/drafts/late-failure.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScreenshotUpload } from '../attachments/upload.ts'
import { FILES_ALONE, useAttachments } from '../attachments/use-attachments.ts'
import type { ComposerDraft } from '../drafts/composer-draft.ts'
import { type CommandHost, runTypedCommand } from './session-commands.ts'

const STOPPED = new Error('Stopped.')

export interface RoomSending {
  draft: ComposerDraft
  conversationId: string
  /** Absent where the agent knows no commands: then every line is a message. */
  host?: CommandHost
  deliver(text: string, mediaIds: string[]): Promise<unknown>
  halt(): Promise<unknown>
  /** What is said of a failure without words. */
  fallbacks?: { send: string; stop: string }
  /** Something else of the room is on its way to the server. */
  blocked?: boolean
  /** Something is being sent, from now on. */
  onSending?(): void
  /** May answer a failed sending with more than its message; true when it did. `resent`: what no composer holds. */
  onRefused?(cause: unknown, resent: string | null): boolean
}

export function useRoomSending({
  draft,
  conversationId,
  host,
  deliver,
  halt,
  fallbacks = { send: 'Send failed', stop: 'Stop failed' },
  blocked = false,
  onSending,
  onRefused,
}: RoomSending) {
  const attachments = useAttachments({ allowDocuments: true, place: `room ${conversationId}` })
  const upload = useScreenshotUpload()
  const [sending, setSending] = useState(false)
  const [stopping, setStopping] = useState(false)
  const [error, setError] = useFailure(`room ${conversationId}`)
  // Read at the moment of a press, which may come before React has drawn the last one.
  const underWay = useRef<{ send: AbortController | null; stop: object | null }>({ send: null, stop: null })

  const opened = useRef(conversationId)
  useEffect(() => {
    if (opened.current === conversationId) return
    opened.current = conversationId
    underWay.current.send?.abort()
    underWay.current = { send: null, stop: null }
    setSending(false)
    setStopping(false)
  }, [conversationId])

  async function attempt(resent: string | null, work: (signal: AbortSignal) => Promise<void>) {
    const now = underWay.current
    if (now.send || now.stop || blocked) return
    const mine = new AbortController()
    now.send = mine
    const isHere = () => underWay.current.send === mine
    onSending?.()
    setSending(true)
    setError(null)
    try {
      await work(mine.signal)
    } catch (cause) {
      if (cause !== mine.signal.reason && !(isHere() && onRefused?.(cause, resent)))
        setError(failureMessage(cause, resent === null ? fallbacks.send : 'Retry failed'))
    } finally {
      if (isHere()) {
        now.send = null
        setSending(false)
      }
    }
  }

  const text = draft.value.trim()
  const { shots, files } = attachments
  return {
    draft,
    attachments,
    sending,
    stopping,
    error,
    setError,
    canSend: text !== '' || shots.length > 0,

    /** Something else that the composer offers; its failure shows there. */
    async change(work: Promise<unknown>, fallback: string) {
      setError(null)
      await work.catch(cause => setError(failureMessage(cause, fallback)))
    },

    async send() {
      if (!text && shots.length === 0) return
      const snapshot = draft.capture()
      await attempt(null, async signal => {
        const wasCommand = host && (await runTypedCommand(text, host, shots.length > 0, signal))
        if (!wasCommand) {
          const mediaIds = files.length > 0 ? await upload(files, signal) : []
          if (signal.aborted) return
          await deliver(text || FILES_ALONE, mediaIds)
        }
        if (signal.reason === STOPPED) return
        snapshot.clearIfUnchanged()
        if (!wasCommand) attachments.clearSubmitted(shots)
      })
    },

    /** Says something again that no composer holds any more. */
    resend: (words: string) =>
      attempt(words, async signal => {
        const wasCommand = host && (await runTypedCommand(words, host, false, signal))
        if (!wasCommand) await deliver(words, [])
      }),

    async stop() {
      const now = underWay.current
      if (now.stop) return
      const mine = {}
      now.stop = mine
      now.send?.abort(STOPPED)
      const isHere = () => underWay.current.stop === mine
      setStopping(true)
      setError(null)
      try {
        await halt()
      } catch (cause) {
        if (isHere()) setError(failureMessage(cause, fallbacks.stop))
      } finally {
        if (isHere()) {
          now.stop = null
          setStopping(false)
        }
      }
    },
  }
}
