// Which optional studios the rail shows: a choice of this device and workspace, else whether it holds records.
import type { SurfaceCounts } from '@quorvane/api-server'
import { useMemo } from 'react'
import { readPreference, usePreference, writePreference } from './preference.ts'

export const OPTIONAL_STUDIOS = [
  { to: '/video', label: 'Video' },
  { to: '/growth', label: 'Growth' },
  { to: '/sales', label: 'Sales' },
] as const

export type OptionalRoute = (typeof OPTIONAL_STUDIOS)[number]['to']
export type RailChoices = Partial<Record<OptionalRoute, boolean>>

const CHANGED = 'qv-rail-change'
const keyOf = (workspaceId: string) => `qv:rail:${workspaceId}`

function parse(text: string | null): RailChoices {
  if (text === null) return {}
  let stored: unknown
  try {
    stored = JSON.parse(text)
  } catch {
    return {}
  }
  if (typeof stored !== 'object' || stored === null) return {}
  const choices = stored as Record<string, unknown>
  return Object.fromEntries(
    OPTIONAL_STUDIOS.filter(({ to }) => typeof choices[to] === 'boolean').map(({ to }) => [to, choices[to]]),
  )
}

export const readRailChoices = (workspaceId: string): RailChoices => parse(readPreference(keyOf(workspaceId)))

export function writeRailChoice(workspaceId: string, to: OptionalRoute, shown: boolean) {
  const choices = { ...readRailChoices(workspaceId), [to]: shown }
  writePreference(keyOf(workspaceId), JSON.stringify(choices), CHANGED)
}

export function useRailChoices(workspaceId: string | undefined) {
  const text = usePreference(workspaceId === undefined ? null : keyOf(workspaceId), CHANGED)
  return useMemo(() => {
    const setChoice = (to: OptionalRoute, shown: boolean) => {
      if (workspaceId !== undefined) writeRailChoice(workspaceId, to, shown)
    }
    return [parse(text), setChoice] as const
  }, [text, workspaceId])
}

export function railShown(choices: RailChoices, counts: SurfaceCounts): Record<OptionalRoute, boolean> {
  return {
    '/video': choices['/video'] ?? counts.video + counts.assets > 0,
    '/growth': choices['/growth'] ?? counts.growth > 0,
    '/sales': choices['/sales'] ?? counts.sales > 0,
  }
}
