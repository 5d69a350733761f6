/*
 * Follows files from upload to delivery and through restarts: who gets them, under which headers,
 * and which of them are kept on disk. Most tests upload through the form, turn the upload into a
 * record and fetch it by its id. Two tests restart the server on a folder of their own and leave
 * the new server and founder in the shared variables, so tests after them work with those.
 */
import { copyFile, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>
let stranger: Awaited<ReturnType<TestServer['founder']>>

beforeAll(async () => {
  server = await startTestServer()
  founder = await server.founder('ada@example.com')
  stranger = await server.founder('eve@example.com')
})
afterAll(() => server.close())

const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * Sends the form with the founder's token whatever the workspace, so passing another's slug tries
 * an upload to a place that isn't theirs. The file name holds a space and an umlaut on purpose of
 * no test: each upload has to cope with it.
 */
async function upload(bytes: Buffer | string, type: string, workspaceSlug = founder.workspaceSlug) {
  const form = new FormData()
  form.append('file', new Blob([new Uint8Array(Buffer.from(bytes))], { type }), 'Zeichnung ü.png')
  form.append('kind', 'media')
  form.append('workspaceSlug', workspaceSlug)
  const headers = { authorization: `Bearer ${founder.token}` }
  const answer = await fetch(`${server.address}/upload`, { method: 'POST', body: form, headers })
  return {
    status: answer.status,
    ...((await answer.json()) as { key: string; mimeType: string; error?: string }),
  }
}

/**
 * Both steps are needed for a path: the upload stores the bytes under a key, and only the record
 * made from that key has the id that /media takes.
 */
async function saved(bytes: Buffer | string, type: string) {
  const { key, mimeType } = await upload(bytes, type)
  const { client, workspaceSlug } = founder
  const media = await client.uploadMedia.mutate({ workspaceSlug, title: 'File', storageKey: key, mimeType })
  return `/media/${media.id}`
}

const get = (path: string, headers: Record<string, string> = {}, token = founder.token, method = 'GET') =>
  fetch(`${server.address}${path}`, { method, headers: { authorization: `Bearer ${token}`, ...headers } })

describe('a file', () => {
  it('comes back by its id, whole or in part, to its owner alone', async () => {
    const path = await saved(png, 'image/png')
    const whole = await get(path)
    expect(Buffer.from(await whole.arrayBuffer())).toEqual(png)
    // Both ends of a range count, so bytes=1-3 is three bytes: the letters that follow the first
    // byte of every PNG.
    const part = await get(path, { range: 'bytes=1-3' })
    expect(part.status).toBe(206)
    expect(part.headers.get('content-range')).toBe(`bytes 1-3/${png.length}`)
    expect(await part.text()).toBe('PNG')
    // Offsets begin at 0, so the last byte is at length - 1 and a range from length on has nothing
    // to give.
    expect((await get(path, { range: `bytes=${png.length}-` })).status).toBe(416)
    const head = await get(path, {}, founder.token, 'HEAD')
    expect(head.headers.get('content-length')).toBe(String(png.length))
    // Someone signed in who doesn't own the file hears that there is none, not that it is
    // forbidden. A token that belongs to nobody is turned down before that, with 401.
    expect((await get(path, {}, stranger.token)).status).toBe(404)
    expect((await get(path, {}, 'nobody')).status).toBe(401)
  })

  // What the bytes are counts, not what the sender calls them.
  it.each([
    ['a picture', png, 'text/html', 'image/png', null],
    ['a page', '<script>alert(1)</script>', 'text/html', 'text/plain', null],
    ['a drawing', '<svg xmlns="http://www.w3.org/2000/svg"/>', 'image/svg+xml', 'image/svg+xml', null],
    ['something unknown', Buffer.from([0, 1, 2]), 'image/png', 'application/octet-stream', 'attachment'],
  ])('is served so that it can do no harm: %s', async (_what, bytes, declared, type, disposition) => {
    // The expected type often differs from the declared one: a PNG sent as text/html comes back as
    // image/png, and a page as plain text. A null disposition means that the header is absent and
    // the file is shown.
    const answer = await get(await saved(bytes, declared))
    expect(answer.headers.get('content-type')).toBe(type)
    expect(answer.headers.get('content-disposition')).toBe(disposition)
    expect(answer.headers.get('content-security-policy')).toMatch(/^sandbox; default-src 'none'/)
    expect(answer.headers.get('x-content-type-options')).toBe('nosniff')
  })

  it('is refused for a workspace of someone else, and when it is no upload', async () => {
    const other = await stranger.client.createWorkspace.mutate({ name: 'Their own', timezone: 'UTC' })
    expect(await upload(png, 'image/png', other.slug)).toMatchObject({
      status: 404,
      error: 'This workspace was not found.',
    })
    // This call carries no file at all and must be answered as a bad request, not as a failure of
    // the server.
    const call = await server.post('/upload', {}, { authorization: `Bearer ${founder.token}` })
    expect(call.status).toBe(400)
  })
})

it('serves a workspace’s logo to its owner alone', async () => {
  const logo = `data:image/png;base64,${png.toString('base64')}`
  const workspace = await founder.client.createWorkspace.mutate({ name: 'With logo', logo, timezone: 'UTC' })
  expect(workspace.logoUrl).toBe(`${server.address}/workspaces/${workspace.id}/logo`)
  // The logo's address is a full URL, while get puts the server's address in front itself.
  const path = new URL(workspace.logoUrl!).pathname
  expect(Buffer.from(await (await get(path)).arrayBuffer())).toEqual(png)
  expect((await get(path, {}, stranger.token)).status).toBe(404)
  await expect(
    founder.client.createWorkspace.mutate({
      name: 'x',
      logo: 'data:image/svg+xml;base64,AAAA',
      timezone: 'UTC',
    }),
  ).rejects.toThrow(/must be a PNG/)
})

it('drops files that nobody made use of for a day, and only those', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-files-'))
  // Starts a server on the same folder with a clock of the test's choosing, so a day can pass
  // without waiting.
  const restarted = async (now: () => Date) => {
    await server.close()
    server = await startTestServer({ folder, now })
    founder = await server.founder('ada@example.com')
  }
  await restarted(() => new Date())
  const path = await saved(png, 'image/png')
  await upload('unused', 'text/plain')
  const files = () => readdir(join(folder, 'files'), { recursive: true })
  // The listing is recursive and counts folders too: the workspace's folder and the two files in
  // it make 3.
  expect(await files()).toHaveLength(3)
  await restarted(() => new Date())
  expect(await files()).toHaveLength(3)
  // 25 hours on, the unused upload is over a day old and goes. The folder and the file with a
  // record remain, which makes 2.
  await restarted(() => new Date(Date.now() + 25 * 60 * 60 * 1000))
  expect(await files()).toHaveLength(2)
  expect(Buffer.from(await (await get(path)).arrayBuffer())).toEqual(png)
  await rm(folder, { recursive: true })
})

it('puts files aside that came after the copy of the records that was put back, and names them again', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-files-'))
  const records = join(folder, 'records.sqlite')
  // Takes only what lies inside a folder named by a 36-character id, so the database and the
  // workspace folders themselves don't count. Files put aside lie in such folders too and are
  // found as well.
  const files = async () =>
    (await readdir(folder, { recursive: true })).filter(name => /[\\/][\da-f-]{36}[\\/]/.test(name))
  /** Ends the server, swaps the records, and starts it again. */
  const withRecords = async (...swaps: [from: string, to: string][]) => {
    await server.close()
    for (const [from, to] of swaps) await copyFile(from, to)
    // Keeps the port, because the founder's client was made for the old address and is used again
    // after each restart.
    server = await startTestServer({ folder, port: Number(new URL(server.address).port) })
  }
  await withRecords()
  founder = await server.founder('ada@example.com')
  // Copies the records while the server is down and before the upload, so this copy knows nothing
  // of the file.
  await withRecords([records, `${records}-yesterday`])
  const path = await saved(png, 'image/png')
  const before = await files()
  // The order matters: today's records are saved before yesterday's are copied over them.
  await withRecords([records, `${records}-today`], [`${records}-yesterday`, records])
  // The file has left its place but still exists, now with an extension taken from its bytes, so
  // that a person can open it.
  expect(await files()).toEqual([expect.stringMatching(/^files-without-records.*\.png$/)])
  const { items } = await founder.client.listNotifications.query({ workspaceId: founder.workspace.id })
  expect(items).toMatchObject([{ title: '1 file put aside', body: expect.stringContaining(folder) }])

  // With the records that name it, the file returns to its old place under its old name, without
  // the extension.
  await withRecords([`${records}-today`, records])
  expect(await files()).toEqual(before)
  expect(Buffer.from(await (await get(path)).arrayBuffer())).toEqual(png)
  // What the founder deletes is gone.
  await withRecords([`${records}-yesterday`, records])
  // Yesterday's records have put the file aside once more, so deleting the workspace has to clear
  // that folder too.
  await founder.client.deleteWorkspace.mutate({ workspaceSlug: founder.workspaceSlug })
  expect(await files()).toEqual([])
  await rm(folder, { recursive: true })
})
