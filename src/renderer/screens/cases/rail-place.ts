// Whether the details of a case are shown, and how wide.
import { useEffect, useState } from 'react'
import { comesForNews } from '../../components/news-place.ts'
import { useMediaQuery } from '../../lib/media-query.ts'
import { readStored, writeStored } from '../../lib/stored.ts'

export const DEFAULT_WIDTH = 32
const MIN_PANEL_PX = 300
const RESERVED_LIST_PX = 768
const MAX_PANEL_PERCENT = 50

/** The details' bounds, in percent of a place that is so many pixels wide. */
export function limits(width: number): { min: number; max: number } {
  if (width <= 0) return { min: 20, max: MAX_PANEL_PERCENT }
  const min = Math.min((MIN_PANEL_PX / width) * 100, 45)
  const left = ((width - RESERVED_LIST_PX) / width) * 100
  return { min, max: Math.max(min, Math.min(MAX_PANEL_PERCENT, left)) }
}

export const within = ({ min, max }: ReturnType<typeof limits>, value: number) =>
  Math.min(max, Math.max(min, value))

const keyOf = (workspaceId: string) => `qv:cx-case-panel-width:${workspaceId}`

function readWidth(workspaceId: string | null): number {
  const stored = Number((workspaceId && readStored(keyOf(workspaceId))) || Number.NaN)
  return stored >= 15 && stored <= MAX_PANEL_PERCENT ? stored : DEFAULT_WIDTH
}

/** How much of the place the details of a case take, as this device remembers it for the workspace. */
export function useCasePanelWidth(workspaceId: string | null) {
  const [width, setWidth] = useState(() => readWidth(workspaceId))
  return [
    width,
    (next: number) => {
      setWidth(next)
      if (workspaceId) writeStored(keyOf(workspaceId), String(next))
    },
  ] as const
}

const OPEN_KEY = 'qv:cx-case-rail-open'

/** Here the details lie over the conversation, so each case begins without them. */
const NARROW = '(width < 1000px)'

export function useRailOpen() {
  const [open, setOpen] = useState(() => readStored(OPEN_KEY) !== '0')
  const isNarrow = useMediaQuery(NARROW)
  const [lies, setLies] = useState(false)
  // What support found and asks stands nowhere else. The founder's choice holds for the next case.
  const isForNews = comesForNews.useValue()
  useEffect(() => {
    if (!isForNews) return
    comesForNews.set(false)
    setOpen(true)
    setLies(true)
  }, [isForNews])
  const toggle = () => {
    if (isNarrow) return setLies(!lies)
    setOpen(!open)
    writeStored(OPEN_KEY, open ? '0' : '1')
  }
  return [isNarrow ? lies : open, toggle] as const
}
