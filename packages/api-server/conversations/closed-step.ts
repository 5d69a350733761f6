// A room holds thousands of steps that its agent took, each with what it was given and what it brought, and few are ever
// opened. It is sent what their closed rows show; the texts are read with the step that somebody opens.
import type { JsonObject } from '../records.ts'
import { cut } from '../text.ts'
import { type EventRow, eventOf } from './events.ts'
import type { MissionEvent } from './records.ts'

/** What is this short goes along. */
const SHORT = 600
/** Rows show the beginning of a command, and of paths and patterns all that fits. */
const SEEN = 200

/** As a closed row shows it. One that still runs stays whole: from when it is done, what can be read of it is final. */
export function closedStep(row: EventRow): MissionEvent {
  const event = eventOf(row)
  const { args, result, ...marks } = event.metadata
  const isWhole = event.type !== 'tool_call' || result === undefined || row.metadata.length <= SHORT
  // What older servers kept is one text, in which screens look for the exit code.
  if (isWhole || typeof (result as JsonObject | null)?.summary === 'string') return event
  const metadata = {
    ...marks,
    args: outline(args, text => cut(text, SEEN)),
    result: outline(result, text => (text.length > SEEN ? undefined : text)),
  }
  return { ...event, metadata, isClosed: true }
}

/** Its members, and how many there are of each. */
function outline(value: unknown, short: (text: string) => string | undefined): JsonObject {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return {}
  const members = Object.entries(value).map(([name, member]) => {
    if (typeof member === 'string') return [name, short(member)]
    if (Array.isArray(member)) return [name, member.map(() => null)]
    return [name, typeof member === 'object' && member ? {} : member]
  })
  return Object.fromEntries(members)
}
