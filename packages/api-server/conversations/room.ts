// What makes a room in which the founder talks with an agent. Each kind is defined in the folder of its domain and
// listed in `rooms.ts`; whatever handles conversations asks here and knows no kind by name.
import type { ActionRow } from '../decisions/action-row.ts'
import type { AgentTool } from '../host-tools/agent-tool.ts'
import type { ChangedEntity } from '../live/records.ts'
import type { OperatingSlug } from '../operating-documents/baseline/baseline.ts'
import type { Store, Touch } from '../store/store.ts'
import type { GivenSource, Instructions } from '../turns/given/given-source.ts'
import type { RunRow, TurnEnd } from '../turns/run.ts'
import type { ConversationRow } from './conversation.ts'
import type { Surface } from './records.ts'

export interface Room {
  /** How records name it; once released, it stays. */
  kind: string
  /** What the streams call a change of such a conversation. */
  entity: Exclude<ChangedEntity, 'resync' | 'connected'>
  /** The route under which the application opens it. */
  path: string
  /** Its address names the record that it is about, not the conversation. */
  shownWithSubject?: true
  /** Its address names the run, as all that leads there must: by it alone, news of a run count as read. */
  shownByRun?: true
  /** Nobody sits before it: its turns wait for a device as long as it takes. */
  waits?: true
  /** How rows and records name it to the application. */
  surface?: Surface

  /** Who its agent is, what it may decide and how it ends its turn. */
  instructions: Instructions
  /** The operating documents that it works by. */
  guidance: OperatingSlug[]
  /** What each turn is told besides what all agents know of the company. */
  situation: GivenSource[]
  /** What its agent can do in Quorvane. */
  tools: AgentTool[]
  /** Its agent reads all of the company's folders, not only the one that it works in. */
  readsFolders?: true

  /**
   * Whether a turn may begin now, or go on with what was said during one that has just ended. What is said meanwhile
   * waits; whoever lifts the hindrance starts the turn.
   */
  mayBegin?(store: Store, conversation: ConversationRow, goesOn: boolean): boolean
  /** Of its proposals that the founder turned down: which its agent goes on from, and doesn't only hear of later. */
  goesOnFrom?(turnedDown: ActionRow): boolean
  /** The founder ended its work or switched it off: its agent hears of decisions only with its next turn. */
  isOff?(store: Store, conversation: ConversationRow): boolean
  /** The founder speaks again where the work had ended. */
  reopen?(store: Store, touch: Touch, conversation: ConversationRow): void
  /** A turn that failed only for want of its device begins again by itself once that is back, unless this denies it. */
  resumes?(store: Store, conversation: ConversationRow): boolean
  /** Its agent can't go on without the founder, though it didn't say so: a turn that ends now leaves work undone. */
  awaitsFounder?(store: Store, conversation: ConversationRow): boolean
  /** What its agent changed lies on the device that it worked on: its turns go on there, until the founder moves it. */
  hasChangesThere?(store: Store, conversation: ConversationRow): boolean
  /** A device took up a turn, or the turn ended. */
  turnChanged?(store: Store, touch: Touch, conversation: ConversationRow): void
  /** Its agent used a tool, or asked the founder. */
  stepTaken?(store: Store, touch: Touch, conversation: ConversationRow): void
  /** Chosen elsewhere than in the room, and maybe since its last turn; none leaves it as it is. */
  toolOf?(store: Store, conversation: ConversationRow): Pick<ConversationRow, 'engine' | 'model'> | null
  /** How the founder goes on after a failed turn, where it isn't by a message. */
  wayOn?(store: Store, conversation: ConversationRow): WayOn
  /** Whether the turn came to the end that its agent reports. */
  endOf?(store: Store, runId: string, told: TurnEnd): TurnEnd
  /** Brings its own records in line, and says how the founder hears of the end where that differs. */
  ended?(store: Store, conversation: ConversationRow, run: RunRow, end: TurnEnd): Announced
  /** A turn was completed or failed, and nothing more waits to be said. */
  finished?(store: Store, touch: Touch, conversation: ConversationRow, error: string | null): void
}

/** In sentences; what a room can't do has none. */
export interface WayOn {
  again: string
  withOtherModel: string | null
}

export interface Announced {
  quiet?: boolean
  /** Where the founder reads what came of it. */
  route?: string | undefined
}

type Routed = Pick<ConversationRow, 'id' | 'kind' | 'subject_id'>

/** Filled once, when the program starts: rooms use the conversations that they are asked for by. */
const rooms = new Map<string, Room>()

export function openRooms(list: Room[]) {
  for (const room of list) rooms.set(room.kind, room)
}

export function roomOf(kind: string): Room {
  const room = rooms.get(kind)
  if (!room) throw new Error(`There is no room of the kind “${kind}”.`)
  return room
}

export const allRooms = (): Room[] => [...rooms.values()]

export const routeOf = (row: Routed, runId?: string | null): string => {
  const { path, shownWithSubject, shownByRun } = roomOf(row.kind)
  return `${path}/${(shownWithSubject && row.subject_id) || (shownByRun && runId) || row.id}`
}

/** Where the founder answers what waits for them; `review` opens it in the rooms that show it themselves. */
export const decisionRouteOf = (row: Routed, review = '') =>
  roomOf(row.kind).waits ? '/decisions' : `${routeOf(row)}${review}`

export const surfaceOf = (kind: string): Surface | null => roomOf(kind).surface ?? null
