// What the rail offers, which entry is current, and how the pane holds a screen: all decided by the path.

import { isDiscussion } from '@quorvane/operating-contracts'
import {
  ChartColumn,
  Clock,
  CodeXml,
  Film,
  Gauge,
  Handshake,
  Inbox,
  LibraryBig,
  ListChecks,
  type LucideIcon,
  MessagesSquare,
  Palette,
  Sunrise,
  Target,
  TrendingUp,
  Wrench,
} from 'lucide-react'
import { matchPath } from 'react-router'

export interface Destination {
  kind: 'btn'
  to: string
  label: string
  icon: LucideIcon
}
export type RailEntry = { kind: 'label'; label: string } | Destination

const to = (route: string, label: string, icon: LucideIcon): Destination => ({
  kind: 'btn',
  to: route,
  label,
  icon,
})

export const NAV: RailEntry[] = [
  { kind: 'label', label: 'Command center' },
  to('/', 'CIC', Gauge),
  to('/decisions', 'Decisions', Inbox),
  to('/insights', 'Metrics', ChartColumn),
  to('/company/discussions', 'Discussions', MessagesSquare),
  to('/brief', 'Brief', Sunrise),
  to('/initiatives', 'Initiatives', Target),
  to('/automations', 'Automations', Clock),
  { kind: 'label', label: 'Capabilities' },
  to('/product', 'Product', ListChecks),
  to('/build', 'Build', CodeXml),
  to('/design', 'Design', Palette),
  to('/video', 'Video', Film),
  to('/growth', 'Growth', TrendingUp),
  to('/sales', 'Sales', Handshake),
  to('/operations', 'Operations', Wrench),
  { kind: 'label', label: 'Memory' },
  to('/company', 'Library', LibraryBig),
]

export const visibleEntries = (shown: Partial<Record<string, boolean>>) =>
  NAV.filter(entry => entry.kind === 'label' || shown[entry.to] !== false)

/** The conversation whose room is open, when one is. */
export function openRoom(path: string): string | undefined {
  const id = matchPath('/initiatives/:id', path)?.params.id
  return id === 'new' ? undefined : id
}

/** What is known of a room's surface: undefined while it is read, null when it has none. */
export type RoomSurface = string | null | undefined

export function currentEntry(entries: RailEntry[], path: string, surface: RoomSurface): string | null {
  if (openRoom(path)) {
    if (surface === undefined) return null
    return isDiscussion(surface) ? '/company/discussions' : '/initiatives'
  }
  const matches = entries
    .flatMap(entry => (entry.kind === 'btn' ? [entry.to] : []))
    .filter(route => path === route || (route !== '/' && path.startsWith(`${route}/`)))
  return matches.sort((a, b) => b.length - a.length)[0] ?? null
}

export const onSetup = (path: string, surface: RoomSurface) =>
  path === '/connect' || path === '/setup' || (Boolean(openRoom(path)) && surface === 'company_setup')

export type Gate = 'wait' | 'open' | 'redirect'

/** Keeps a workspace whose setup is unfinished to its setup screens, and to the Builds that were started there. */
export function gateFor(
  workspace: { setupComplete: boolean } | null,
  path: string,
  surface: RoomSurface,
): Gate {
  if (!workspace) return 'wait'
  if (workspace.setupComplete || onSetup(path, surface) || matchPath('/build/:id', path)) return 'open'
  return openRoom(path) && surface === undefined ? 'wait' : 'redirect'
}

/** `own`: the screen scrolls its own panes; `edge`: the pane scrolls it, edge to edge; `inset`: with margins. */
export type PaneMode = 'own' | 'edge' | 'inset'

const OWN =
  /^(\/(build|setup|growth|operations|operations\/notes|brief)$|\/brief\/|\/growth\/|\/sales|\/settings|\/automations\/|\/observe\/|\/operations\/cases\/|\/artifacts\/|\/product\/|\/video\/|\/(initiatives|build)\/.)/

export const paneMode = (path: string): PaneMode =>
  OWN.test(path) ? 'own' : /^\/(design|company)/.test(path) ? 'edge' : 'inset'
