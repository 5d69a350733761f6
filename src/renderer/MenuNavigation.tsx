/*
 * Subscribes once to the bridge's routes; the effect event still sees the latest goTo, and routes
 * arriving while a form is open are dropped.
 */
import { useEffect, useEffectEvent } from 'react'
import { desktopBridge } from './lib/desktop.ts'
import { useGoTo } from './lib/go-to.ts'
import { isFormOpen } from './lib/keys.ts'

/** Follows the routes that the application menu asks for. */
export function MenuNavigation() {
  const goTo = useGoTo()
  const follow = useEffectEvent((route: string) => {
    if (route.startsWith('/') && !isFormOpen()) goTo(route)
  })
  useEffect(() => desktopBridge()?.onNavigate(route => follow(route)), [])
  return null
}
