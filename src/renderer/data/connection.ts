import { useRef } from 'react'

export type StreamState = 'live' | 'disconnected'

/** Follows one stream: tells a first connection from a reconnection, after which signals may have been missed. */
export function useConnection(subject: string | null | undefined, onReconnect?: () => void) {
  const startedFor = useRef<typeof subject>(null)
  return {
    onStarted() {
      if (startedFor.current === subject) onReconnect?.()
      startedFor.current = subject
    },
    state: (status: 'idle' | 'connecting' | 'pending' | 'error'): StreamState =>
      status === 'error' || (status === 'connecting' && startedFor.current === subject)
        ? 'disconnected'
        : 'live',
  }
}
