// One paid job at fal: its references go up, it is submitted once, then asked for until its film is there.
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { z } from 'zod'
import { Refusal } from '../../refusal.ts'
import { askFal, type FalAccess, type FalAnswer, requireAccepted } from './ask-fal.ts'

export interface FalJob {
  requestId: string
  statusUrl: string
  responseUrl: string
}

const submitted = z
  .object({ request_id: z.string().min(1), status_url: z.url(), response_url: z.url() })
  .transform(
    (answer): FalJob => ({
      requestId: answer.request_id,
      statusUrl: answer.status_url,
      responseUrl: answer.response_url,
    }),
  )

const UNSENT = new Set(['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'EHOSTUNREACH'])
const wasNeverSent = (cause: unknown) => {
  const reason = (cause as { cause?: { code?: string } }).cause
  return UNSENT.has(reason?.code ?? '')
}

/** Throws a `Refusal` only where fal certainly took nothing on; any other failure may be a job that runs and costs. */
export async function submitJob(access: FalAccess, endpoint: string, input: object): Promise<FalJob> {
  const answer = await askFal(access, `${access.addresses.queue}/${endpoint}`, {
    method: 'POST',
    body: input,
    signal: AbortSignal.timeout(60_000),
  }).catch(cause => {
    if (wasNeverSent(cause))
      throw new Refusal('BAD_REQUEST', 'fal could not be reached, so nothing was asked for. Try again.')
    throw cause
  })
  requireAccepted(answer)
  if (answer.status >= 500) throw new Error(`fal answered a submission with ${answer.status}.`)
  return submitted.parse(answer.body)
}

export type JobState =
  { kind: 'queued' | 'running' } | { kind: 'failed'; reason: string } | { kind: 'finished'; film: string }

const status = z.object({
  status: z.string(),
  error: z.unknown().optional(),
})
const result = z.object({ video: z.object({ url: z.url() }) })

/** Throws while it can't be told; the job goes on all the same. */
export async function jobState(access: FalAccess, job: FalJob): Promise<JobState> {
  const told = await ask(access, job.statusUrl)
  const { data } = status.safeParse(told.body)
  if (told.status >= 400 || !data) throw new Error(`fal does not tell of a job now (${told.status}).`)
  if (data.status === 'IN_QUEUE') return { kind: 'queued' }
  if (data.status !== 'COMPLETED') return { kind: 'running' }
  const answer = await ask(access, job.responseUrl)
  const film = result.safeParse(answer.body)
  if (answer.status < 300 && film.success) return { kind: 'finished', film: film.data.video.url }
  // No word of the job itself: the key or the server has trouble, and the film is still there.
  const isTrouble = answer.status >= 500 || [401, 403, 408, 429].includes(answer.status)
  if (isTrouble && !answer.errorType && !data.error)
    throw new Error(`fal does not hand out a result now (${answer.status}).`)
  const reason = answer.reason ?? (typeof data.error === 'string' ? data.error : null)
  return { kind: 'failed', reason: reason ? `fal refused: ${reason}` : 'fal made no video of this request.' }
}

/** fal names the addresses itself. The key goes only to its own host. */
function ask(access: FalAccess, address: string): Promise<FalAnswer> {
  if (new URL(address).origin !== new URL(access.addresses.queue).origin)
    throw new Error('fal named an address that is not its own.')
  return askFal(access, address)
}

const ticket = z.object({ upload_url: z.url(), file_url: z.url() })
/** The address of an upload is open to whoever knows it. */
const A_DAY = JSON.stringify({ expiration_duration_seconds: 86_400 })

/** Lends a file to fal for a day. Throws a `Refusal`: nothing has been asked for yet. */
export async function lendFile(access: FalAccess, file: { path: string; mimeType: string; name: string }) {
  const failed = new Refusal('BAD_REQUEST', 'A reference could not be handed to fal. Try again.')
  const answer = await askFal(
    access,
    `${access.addresses.rest}/storage/upload/initiate?storage_type=fal-cdn-v3`,
    {
      method: 'POST',
      body: { content_type: file.mimeType, file_name: file.name },
      headers: { 'x-fal-object-lifecycle': A_DAY },
    },
  ).catch(() => {
    throw failed
  })
  requireAccepted(answer)
  const { data: place } = ticket.safeParse(answer.body)
  if (!place) throw failed
  const sent = await fetch(place.upload_url, {
    method: 'PUT',
    headers: { 'content-type': file.mimeType, 'content-length': String((await stat(file.path)).size) },
    body: Readable.toWeb(createReadStream(file.path)) as ReadableStream,
    duplex: 'half',
    signal: AbortSignal.timeout(10 * 60_000),
  } as RequestInit).catch(() => null)
  if (!sent?.ok) throw failed
  return place.file_url
}
