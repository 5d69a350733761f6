// Signed events of outside systems. Nobody is signed in here: the signature over the exact body is all that counts.
import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { isTooDeep } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { answerJson } from '../http/answers.ts'
import { type AutomationRow, configOf, takesSignedEvents } from './automation.ts'
import { beginRunsOnEvents } from './begin-due-runs.ts'
import { isSigned, newSalt, signingKey } from './event-signature.ts'

const LARGEST = 256 * 1024
const HOUR = 60 * 60_000
/** Time enough for a sender to try again once this computer is on, after a night or a week of holidays. */
const OLDEST = 10 * 24 * HOUR

const signedEvent = z.object({
  idempotencyKey: z.string().min(1).max(200),
  source: z.string().max(200),
  type: z.string().max(200),
  occurredAt: z.iso.datetime({ offset: true }),
  payload: z.record(z.string(), z.unknown()).refine(payload => !isTooDeep(payload)),
})

export async function receiveEvent(
  { store, serverKey }: Pick<Services, 'store' | 'serverKey'>,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const refuse = (status: number, error: string) => answerJson(response, status, { error })
  const body = await readBody(request)
  if (!body) return refuse(413, 'An event may be 256 kB at most.')
  const automation = store.get<AutomationRow>(
    'SELECT * FROM automations WHERE id = ?',
    String(request.headers['x-qv-agent']),
  )
  // An unknown agent takes as long and is answered alike, so nobody learns which ones exist.
  const key = signingKey(serverKey, automation?.id ?? '', automation?.key_salt ?? newSalt())
  if (!isSigned(body, String(request.headers['x-qv-signature']), key) || !automation?.key_salt)
    return refuse(401, 'The signature does not match.')
  const config = configOf(automation)
  if (config.kind !== 'reactive' || !takesSignedEvents(config) || !automation.enabled)
    return refuse(409, 'This agent is turned off.')
  const event = signedEvent.safeParse(parsed(body)).data
  if (!event) return refuse(400, 'The event needs idempotencyKey, source, type, occurredAt and payload.')
  if (event.source !== config.eventSource || !config.eventTypes.includes(event.type))
    return refuse(422, 'This agent does not listen for such events.')
  const age = store.now().getTime() - Date.parse(event.occurredAt)
  if (age > OLDEST || age < -HOUR) return refuse(400, 'The event is too old, or its time is wrong.')
  const isNew = store.write(() =>
    store.run(
      `INSERT INTO automation_events (id, workspace_id, automation_id, idempotency_key, type, occurred_at, payload, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT (automation_id, idempotency_key) DO NOTHING`,
      randomUUID(),
      automation.workspace_id,
      automation.id,
      event.idempotencyKey,
      event.type,
      event.occurredAt,
      JSON.stringify(event.payload),
      store.now().toISOString(),
    ),
  )
  if (!isNew) return refuse(409, 'This event was received before.')
  answerJson(response, 202, { accepted: true })
  // What is due by the clock waits for it: the night’s letters and numbers are read before.
  beginRunsOnEvents(store)
}

async function readBody(request: IncomingMessage): Promise<Buffer | null> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length
    if (size > LARGEST) return null
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

function parsed(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString())
  } catch {
    return null
  }
}
