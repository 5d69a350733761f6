import { useEffect, useEffectEvent } from 'react'
import { useNavigate } from 'react-router'
import { desktopBridge } from './lib/desktop.ts'
import { isFormOpen } from './lib/keys.ts'

/** Follows the routes that the application menu asks for. */
export function MenuNavigation() {
  const navigate = useNavigate()
  const follow = useEffectEvent((route: string) => {
    if (route.startsWith('/') && !isFormOpen()) navigate(route)
  })
  useEffect(() => desktopBridge()?.onNavigate(route => follow(route)), [])
  return null
}
