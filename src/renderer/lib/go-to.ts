import { useState } from 'react'
import { useLocation, useNavigate } from 'react-router'

/** For keys and menus, which may ask for the screen that is there already: going back must never need two steps. */
export function useGoTo() {
  const navigate = useNavigate()
  // The address is ahead of the router while a screen still loads.
  return (route: string) => void navigate(route, { replace: window.location.hash === `#${route}` })
}

/** Whether something of the frame stands open. It closes when the founder goes elsewhere, by whichever way. */
export function useOpenHere(): [open: boolean, setOpen: (open: boolean) => void] {
  const { key } = useLocation()
  const [openAt, setOpenAt] = useState<string | null>(null)
  return [openAt === key, open => setOpenAt(open ? key : null)]
}
