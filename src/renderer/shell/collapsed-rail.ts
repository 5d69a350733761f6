import { useState } from 'react'
import { NARROW_WINDOW, useMediaQuery } from '../lib/media-query.ts'
import { readStored, writeStored } from '../lib/stored.ts'

const KEY = 'qv-nav-collapsed'

/**
 * The rail's width is a choice of the device, not of the workspace. A narrow window has it collapsed whatever was
 * chosen; opened there, it stays so until the founder has gone somewhere.
 */
export function useCollapsedRail(pathname: string) {
  const [collapsed, setCollapsed] = useState(() => readStored(KEY) === '1')
  const [openedAt, setOpenedAt] = useState<string | null>(null)
  const narrow = useMediaQuery(NARROW_WINDOW)
  if (narrow) {
    const opened = openedAt === pathname
    return [!opened, () => setOpenedAt(opened ? null : pathname)] as const
  }
  const toggle = () => {
    writeStored(KEY, collapsed ? '0' : '1')
    setCollapsed(!collapsed)
  }
  return [collapsed, toggle] as const
}
