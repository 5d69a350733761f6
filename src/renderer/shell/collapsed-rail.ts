import { useState } from 'react'
import { readStored, writeStored } from '../lib/stored.ts'

const KEY = 'qv-nav-collapsed'

/** The rail's width is a choice of the device, not of the workspace. */
export function useCollapsedRail() {
  const [collapsed, setCollapsed] = useState(() => readStored(KEY) === '1')
  const toggle = () => {
    writeStored(KEY, collapsed ? '0' : '1')
    setCollapsed(!collapsed)
  }
  return [collapsed, toggle] as const
}
