// Files come in two steps: the bytes are streamed to /upload, then a procedure makes them a record.
import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, open, rename, rm } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { finished, pipeline } from 'node:stream/promises'
import busboy from 'busboy'
import type { Account } from '../auth/sessions.ts'
import { answerJson } from '../http/answers.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { lookAtFilm } from './film.ts'

const LARGEST = 1024 ** 3

export const filesFolder = (store: Store) => join(store.folder, 'files')
export const uploadFolder = (store: Store, workspaceId: string) => join(filesFolder(store), workspaceId)
export const incomingFolder = (store: Store) => join(store.folder, 'incoming')
/** Of files that no record names. */
export const asideFolder = (store: Store) => join(store.folder, 'files-without-records')

/** Of a workspace that is deleted: all at once to where each start clears up, should this one end midway. */
export async function deleteFiles(store: Store, workspaceId: string) {
  await mkdir(incomingFolder(store), { recursive: true, mode: 0o700 })
  for (const folder of [uploadFolder(store, workspaceId), join(asideFolder(store), workspaceId)]) {
    const doomed = join(incomingFolder(store), randomUUID())
    // Where a film is being played, some systems move nothing.
    const isMoved = await rename(folder, doomed).then(
      () => true,
      () => false,
    )
    await rm(isMoved ? doomed : folder, { recursive: true, force: true })
  }
}

export async function receiveUpload(
  store: Store,
  account: Account,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const file = join(incomingFolder(store), randomUUID())
  try {
    const { workspaceSlug, kind, declared } = await receive(request, incomingFolder(store), file)
    if (kind !== 'media') throw new Refusal('BAD_REQUEST', 'This kind of file is not accepted.')
    const workspace = findWorkspace(store, account.id, workspaceSlug)
    answerJson(response, 200, await keepFile(store, workspace.id, file, declared))
  } catch (cause) {
    await rm(file, { force: true })
    const refused = cause instanceof Refusal
    if (!refused) console.error(cause)
    const status = refused ? ({ NOT_FOUND: 404, PAYLOAD_TOO_LARGE: 413 }[cause.code as string] ?? 400) : 500
    // Whoever is still sending takes an early answer for a lost connection.
    await finished(request.resume()).catch(() => {})
    if (response.destroyed) return
    answerJson(response, status, {
      error: refused ? cause.message : unsaved(cause),
    })
  }
}

/** Whether it can be played to its end. */
export async function isFilm(file: string): Promise<boolean> {
  const { mimeType, seconds } = await inspect(file, '')
  return mimeType.startsWith('video/') && seconds !== null
}

/** Takes a file in from the folder of incoming ones; the answer names it for the procedure that makes it a record. */
export async function keepFile(store: Store, workspaceId: string, file: string, declared: string) {
  const { mimeType, bytes, seconds } = await inspect(file, declared)
  const key = randomUUID()
  const folder = uploadFolder(store, workspaceId)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const kept = join(folder, key)
  await rename(file, kept)
  try {
    store.write(() =>
      store.insert('uploads', {
        key,
        workspace_id: workspaceId,
        mime_type: mimeType,
        bytes,
        seconds,
        created_at: store.now().toISOString(),
      }),
    )
  } catch (cause) {
    await rm(kept, { force: true })
    throw cause
  }
  return { key, mimeType }
}

const unsaved = (cause: unknown) =>
  ['ENOSPC', 'SQLITE_FULL'].includes((cause as NodeJS.ErrnoException).code ?? '')
    ? 'The disk is full, so the file could not be saved. Free some space and send it again.'
    : 'The file could not be saved. Try again.'

async function receive(request: IncomingMessage, folder: string, file: string) {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const fields: Record<string, string> = {}
  let saved: Promise<void> | undefined
  let declared = ''
  const form = readForm(request)
  form.on('field', (name, value) => {
    fields[name] = value
  })
  form.on('file', (_name, stream, info) => {
    declared = info.mimeType
    saved = pipeline(stream, createWriteStream(file, { mode: 0o600, flush: true })).then(() => {
      if (stream.truncated) throw new Refusal('PAYLOAD_TOO_LARGE', 'Files can be up to 1 GB.')
    })
    // The form would wait for ever for someone to read the rest of a file that can't be written.
    saved.catch(cause => form.destroy(cause))
  })
  // The request outlives a form that fails: it is read to its end.
  await pipeline(request.iterator({ destroyOnReturn: false }), form).catch(async () => {
    await saved
    throw new Refusal('BAD_REQUEST', 'The file did not arrive whole. Send it again.')
  })
  if (!saved) throw new Refusal('BAD_REQUEST', 'Choose a file to send.')
  await saved
  return { workspaceSlug: fields.workspaceSlug ?? '', kind: fields.kind, declared }
}

function readForm(request: IncomingMessage) {
  try {
    return busboy({
      headers: request.headers,
      defParamCharset: 'utf8',
      limits: { files: 1, fileSize: LARGEST, fields: 10, fieldSize: 10_000 },
    })
  } catch {
    throw new Refusal('BAD_REQUEST', 'This is not a file upload.')
  }
}

/** Films that came in before their length was measured, or when it could not be. */
export async function measureFilms(store: Store) {
  const films = store.all<{ key: string; workspace_id: string }>(
    `SELECT key, workspace_id FROM uploads WHERE seconds IS NULL AND mime_type LIKE 'video/%'`,
  )
  for (const { key, workspace_id } of films) {
    const film = await lookAtFilm(join(uploadFolder(store, workspace_id), key)).catch(() => null)
    if (film) store.write(() => store.run('UPDATE uploads SET seconds = ? WHERE key = ?', film.seconds, key))
  }
}

/** The type is read from the bytes; a declared one counts only for text, which has no marks of its own. */
async function inspect(file: string, declared: string) {
  const handle = await open(file)
  try {
    const { size } = await handle.stat()
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(4100), 0, 4100, 0)
    const head = buffer.subarray(0, bytesRead)
    const { fileTypeFromBuffer } = await import('file-type')
    const found = await fileTypeFromBuffer(head)
    const isText = !found && !head.includes(0)
    const mimeType = found?.mime ?? (isText ? textType(declared) : 'application/octet-stream')
    const film = mimeType.startsWith('video/') ? await lookAtFilm(file).catch(() => null) : null
    // A recording may come in the same container as a film, with nothing to see in it.
    const isSoundAlone = mimeType === 'video/mp4' && film?.hasPicture === false
    return { mimeType: isSoundAlone ? 'audio/mp4' : mimeType, bytes: size, seconds: film?.seconds ?? null }
  } finally {
    await handle.close()
  }
}

const textType = (declared: string) =>
  ['text/markdown', 'text/csv', 'application/json', 'image/svg+xml'].includes(declared)
    ? declared
    : 'text/plain'
