import { useEffect, useState } from 'react'
import { desktopBridge } from './desktop.ts'
import { readPreference, usePreference, writePreference } from './preference.ts'

const KEY = 'qv:notifications:banners'
const CHANGED = 'qv-banners-change'

const setBanners = (on: boolean) => writePreference(KEY, on ? 'on' : 'off', CHANGED)

/** Whether this device shows system banners; only a clear "off" turns them off. */
export const readBannersEnabled = () => readPreference(KEY) !== 'off'

export const useBannersEnabled = () => [usePreference(KEY, CHANGED) !== 'off', setBanners] as const

/** Why the system refused the last banner, with the way to the settings that decide it. */
export function useBannerFailure() {
  const [failure, setFailure] = useState<string | null>(null)
  useEffect(() => {
    const banners = desktopBridge()?.notifications
    if (!banners) return
    let mounted = true
    // A refusal pushed meanwhile is newer than this answer.
    banners.status().then(
      ({ lastFailure }) => mounted && lastFailure && setFailure(current => current ?? lastFailure),
      () => {},
    )
    const stop = banners.onFailed(({ message }) => setFailure(message))
    return () => {
      mounted = false
      stop()
    }
  }, [])
  const openSettings = () => {
    desktopBridge()
      ?.notifications.openSettings()
      .catch(() => {})
  }
  return { failure, openSettings }
}
