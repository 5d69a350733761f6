import { useState } from 'react'
import { useMediaQuery } from '../../lib/media-query.ts'
import { readStored, writeStored } from '../../lib/stored.ts'

const KEY = 'qv:cx-case-rail-open'

/** Here the details lie over the conversation, so each case begins without them. */
const NARROW = '(width < 1000px)'

export function useRailOpen() {
  const [open, setOpen] = useState(() => readStored(KEY) !== '0')
  const isNarrow = useMediaQuery(NARROW)
  const [lies, setLies] = useState(false)
  const toggle = () => {
    if (isNarrow) return setLies(!lies)
    setOpen(!open)
    writeStored(KEY, open ? '0' : '1')
  }
  return [isNarrow ? lies : open, toggle] as const
}
