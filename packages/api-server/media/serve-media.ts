/*
 * Answers requests for stored files and workspace logos. Both look the record up together with its
 * owner, refuse with JSON where nothing is found, and otherwise send the bytes under the same
 * protective headers. Media is streamed from the workspace's upload folder, while logos come
 * straight out of the database.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import send from 'send'
import type { Account } from '../auth/sessions.ts'
import { answerJson } from '../http/answers.ts'
import type { Store } from '../store/store.ts'
import { uploadFolder } from './uploads.ts'

/** Shown in the page as they are; everything else is offered as a download. */
const SHOWN = /^(image\/(png|jpeg|gif|webp|avif|svg\+xml)|video\/|audio\/|application\/pdf$|text\/plain$)/

const HEADERS = {
  'x-content-type-options': 'nosniff',
  // A file is data: opened by itself it runs nothing and reaches nothing.
  'content-security-policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
  'cache-control': 'private, max-age=31536000, immutable',
}

interface MediaRow {
  workspace_id: string
  storage_key: string
  mime_type: string
}

export function serveMedia(
  store: Store,
  account: Account,
  id: string,
  request: IncomingMessage,
  response: ServerResponse,
) {
  // Joined to the owner's workspaces, so a file of someone else gives no row and gets the same 404
  // as an unknown id.
  const media = store.get<MediaRow>(
    `SELECT m.* FROM media m JOIN workspaces w ON w.id = m.workspace_id WHERE m.id = ? AND w.owner_id = ?`,
    id,
    account.id,
  )
  if (!media) return answerJson(response, 404, { error: 'This file was not found.' })
  for (const [name, value] of Object.entries(HEADERS)) response.setHeader(name, value)
  // Set before send runs, which fills in a type only where none is set yet.
  response.setHeader('content-type', media.mime_type)
  if (!SHOWN.test(media.mime_type)) response.setHeader('content-disposition', 'attachment')
  // Send handles ranges and conditional requests; its own cache header is off in favour of the one
  // in HEADERS. With an error listener it leaves the answer to us, so a range past the end becomes
  // 416 and a file gone from disk 404.
  send(request, media.storage_key, { root: uploadFolder(store, media.workspace_id), cacheControl: false })
    .on('error', (error: { status?: number }) =>
      error.status === 416
        ? answerJson(response, 416, { error: 'The file does not reach that far.' })
        : answerJson(response, 404, { error: 'This file is missing on the server.' }),
    )
    .pipe(response)
}

export function serveLogo(store: Store, account: Account, workspaceId: string, response: ServerResponse) {
  const row = store.get<{ logo: Buffer | null }>(
    'SELECT logo FROM workspaces WHERE id = ? AND owner_id = ?',
    workspaceId,
    account.id,
  )
  // An unknown workspace, one of another owner and one without a logo all get the same answer.
  if (!row?.logo) return answerJson(response, 404, { error: 'This workspace has no logo.' })
  response.writeHead(200, { ...HEADERS, 'content-type': 'image/png', 'content-length': row.logo.length })
  response.end(row.logo)
}
