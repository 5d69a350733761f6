// The rooms in which the founder talks with agents. A domain that opens a room of its own adds its kind here.
import type { ChangedEntity } from '../live/records.ts'
import type { Surface } from './records.ts'

interface Room {
  /** What the streams call a change of such a conversation. */
  entity: Exclude<ChangedEntity, 'resync' | 'connected'>
  /** The route under which the application opens it. */
  path: string
  /** Nobody sits before it: its turns wait for a device as long as it takes. */
  waits?: true
  /** How rows and records name it to the application. */
  surface?: Surface
}

const initiative: Room = { entity: 'mission', path: '/initiatives' }

const ROOMS = {
  initiative,
  growth: { ...initiative, surface: 'growth' },
  discussion: { ...initiative, surface: 'company_discussion' },
  setup: { ...initiative, surface: 'company_setup' },
  build: { entity: 'build', path: '/build' },
  automation: { entity: 'automation_run', path: '/automations/runs', waits: true },
  observation: { entity: 'observation', path: '/observe', waits: true },
  sales: { entity: 'sales', path: '/sales' },
} satisfies Record<string, Room>

export type ConversationKind = keyof typeof ROOMS

export const roomOf = (kind: ConversationKind): Room => ROOMS[kind]

interface Routed {
  id: string
  kind: ConversationKind
  automation_id: string | null
  sales_record_id: string | null
}

/** All checks of an observation are shown in its one room, and the sales agent's words beside their record. */
export const routeOf = (row: Routed) => {
  const shownAs = { observation: row.automation_id, sales: row.sales_record_id } as Record<
    string,
    string | null
  >
  return `${roomOf(row.kind).path}/${shownAs[row.kind] ?? row.id}`
}

/** Where the founder answers what waits for them; `review` opens it in the rooms that show it themselves. */
export const decisionRouteOf = (row: Parameters<typeof routeOf>[0], review = '') =>
  roomOf(row.kind).waits ? '/decisions' : `${routeOf(row)}${review}`

export const surfaceOf = (kind: ConversationKind): Surface | null => roomOf(kind).surface ?? null
