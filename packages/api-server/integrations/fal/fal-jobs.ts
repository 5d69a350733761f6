// One paid job at fal: its references go up, it is submitted once, then asked for until its film is there.
import { z } from 'zod'
import { Refusal } from '../../refusal.ts'
import { noAnswerFrom, type Outcome } from '../outside/ask.ts'
import { sendFile } from '../outside/send-file.ts'
import { plainText } from '../plain-text.ts'
import { askFal, type FalAccess, type FalRefusal, readFal, refusedByFal } from './ask-fal.ts'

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

/** Throws a `Refusal` only where fal certainly took nothing on; any other failure may be a job that runs and costs. */
export async function submitJob(access: FalAccess, endpoint: string, input: object): Promise<FalJob> {
  const address = `${access.addresses.queue}/${endpoint}`
  const outcome = await askFal(access, address, submitted, { body: input, ms: 60_000 })
  if (outcome.kind === 'answered') return outcome.answer
  if (outcome.kind === 'refused') throw refusedByFal(outcome)
  if (outcome.why === 'denied') throw noAnswerFrom('fal', outcome)
  if (outcome.why === 'unsent')
    throw new Refusal('BAD_REQUEST', 'fal could not be reached, so nothing was asked for. Try again.')
  throw new Error(`Nobody knows whether fal took a submission on: ${outcome.why}.`)
}

export type JobState =
  | { kind: 'queued' | 'running' }
  | { kind: 'failed'; reason: string }
  | { kind: 'finished'; film: string }
  /** fal doesn't know it, or not any more. Another account would: that is no word on what became of it. */
  | { kind: 'forgotten' }

const told = z.object({
  status: z.enum(['IN_QUEUE', 'IN_PROGRESS', 'COMPLETED']),
  /** What became of a job that failed. */
  error: z.unknown().optional(),
})
const result = z.object({ video: z.object({ url: z.url() }) })

/**
 * Throws while it can't be told; the job goes on all the same. A `Refusal` lasts until the founder lets Quorvane in
 * again.
 */
export async function jobState(access: FalAccess, job: FalJob): Promise<JobState> {
  const state = await ask(access, job.statusUrl, told)
  if (isForgotten(state)) return { kind: 'forgotten' }
  if (state.kind !== 'answered') throw shutOut(state) ?? new Error('fal does not tell of a job now.')
  const { status, error } = state.answer
  if (status === 'IN_QUEUE') return { kind: 'queued' }
  if (status === 'IN_PROGRESS') return { kind: 'running' }
  const outcome = await ask(access, job.responseUrl, result)
  if (outcome.kind === 'answered') return { kind: 'finished', film: outcome.answer.video.url }
  if (isForgotten(outcome)) return { kind: 'forgotten' }
  // No word of the job itself: the key or the server has trouble, and the film is still there.
  const isTrouble = outcome.kind === 'unknown' || [401, 403, 408, 429].includes(outcome.status)
  if (isTrouble && !outcome.no?.errorType && !error)
    throw shutOut(outcome) ?? new Error('fal does not hand out a result now.')
  const reason = outcome.no?.reason ?? (typeof error === 'string' ? plainText(error, 500) : null)
  return { kind: 'failed', reason: reason ? `fal refused: ${reason}` : 'fal made no video of this request.' }
}

/** No word of the job, but of whoever asks. */
function shutOut(outcome: Exclude<Outcome<unknown, FalRefusal>, { kind: 'answered' }>): Refusal | null {
  if (outcome.kind === 'refused') return [401, 403].includes(outcome.status) ? refusedByFal(outcome) : null
  return outcome.why === 'denied' ? noAnswerFrom('fal', outcome) : null
}

const isForgotten = (outcome: Outcome<unknown, FalRefusal>) =>
  outcome.kind === 'refused' && outcome.status === 404 && !outcome.no.errorType

/** fal names the addresses itself. The key goes only to its own host. */
function ask<Answer>(access: FalAccess, address: string, answer: z.ZodType<Answer>) {
  if (new URL(address).origin !== new URL(access.addresses.queue).origin)
    throw new Error('fal named an address that is not its own.')
  return askFal(access, address, answer)
}

const ticket = z.object({ upload_url: z.url(), file_url: z.url() })
/** The address of an upload is open to whoever knows it. */
const A_DAY = JSON.stringify({ expiration_duration_seconds: 86_400 })

/** Lends a file to fal for a day. Throws a `Refusal`: nothing has been asked for yet. */
export async function lendFile(access: FalAccess, file: { path: string; mimeType: string; name: string }) {
  const place = await readFal(
    access,
    `${access.addresses.rest}/storage/upload/initiate?storage_type=fal-cdn-v3`,
    ticket,
    {
      body: { content_type: file.mimeType, file_name: file.name },
      headers: { 'x-fal-object-lifecycle': A_DAY },
    },
  )
  if (!(await sendFile(place.upload_url, { path: file.path, type: file.mimeType })))
    throw new Refusal('BAD_REQUEST', 'A reference could not be handed to fal. Try again.')
  return place.file_url
}
