import { useEffect } from 'react'

/** Whoever is here opens a room next, so its code needn't wait for the press. */
export function useRoomAhead() {
  useEffect(() => {
    // The room itself says so when it can't be loaded.
    import('../room/MissionRoom.tsx').catch(() => {})
  }, [])
}
