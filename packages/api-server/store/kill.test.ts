// The promise behind every answer: killed in the middle of a storm of writes, the server comes back with each
// write that it had answered, and a stream goes on without a gap.
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { serverProgram } from '../testing/server-process.ts'
import { connect, startTestServer } from '../testing/test-server.ts'

/**
 * Runs a real server process over one temporary folder and checks what its records survive. The
 * tests depend on their order: the first fills the folder and leaves a server running, the second
 * stops that server, and the table of damaged files starts from the records they left. The helpers
 * between them each produce the bytes of one kind of unusable file.
 */
let folder: string
let child: ChildProcess | undefined
let program: Awaited<ReturnType<typeof serverProgram>>

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvane-kill-'))
  program = await serverProgram('kill-test')
})
afterAll(async () => {
  child?.kill('SIGKILL')
  await rm(folder, { recursive: true, force: true })
})

async function startServer(): Promise<string> {
  const started = await program(folder)
  // Later tests signal whichever process was started last, so the one before must have ended by
  // now.
  child = started.process
  return started.address
}

it('loses no answered write to kill -9 during a storm of 1,000', async () => {
  // Signed in beforehand, on the same records, since the codes of the child go to its terminal.
  const before = await startTestServer({ folder })
  const { token, workspaceSlug } = await before.founder('ada@example.com')
  await before.close()

  let client = connect(await startServer(), token)
  const heard: { id: string; artifact: string | null }[] = []
  const listen = (lastEventId?: string) =>
    client.onWorkspaceUpdate.subscribe(
      { workspaceSlug, lastEventId },
      { onData: ({ id, data }) => heard.push({ id, artifact: data.entity === 'artifact' ? data.id : null }) },
    )
  let stream = listen()
  // The stream has to be open before the storm, and its last id is needed later to resume.
  await expect.poll(() => heard.length, { timeout: 60_000 }).toBeGreaterThan(0)
  const answered = new Map<string, string>()
  const writes = Array.from({ length: 1000 }, async (_, number) => {
    const content = `${number}`.repeat(200)
    const saved = await client.createArtifact
      .mutate({ workspaceSlug, title: `${number}`, content, type: 'document', tags: [] })
      .catch(() => null)
    // A write that failed was never answered, so nothing is claimed about it: it may be kept or
    // lost.
    if (!saved) return
    answered.set(saved.artifactId, saved.contentHash)
    // The size grows by one per answer, so this fires once, at the 400th, with the other requests
    // still open.
    if (answered.size === 400) child!.kill('SIGKILL')
  })
  await Promise.all(writes)
  stream.unsubscribe()
  expect(answered.size).toBeGreaterThanOrEqual(400)
  // Answers already on their way may lift the count above 400, but all 1,000 would mean that the
  // kill came too late to test anything.
  expect(answered.size).toBeLessThan(1000)

  client = connect(await startServer(), token)
  stream = listen(heard.at(-1)!.id)
  const kept = await client.listWorkspaceArtifacts.query({ workspaceSlug })
  const ids = new Set(kept.map(artifact => artifact.id))
  // Checked in one direction only: a write may be kept although the kill cut off its answer.
  expect([...answered.keys()].filter(id => !ids.has(id))).toEqual([])

  const { artifactId } = await client.createArtifact.mutate({
    workspaceSlug,
    title: 'after',
    content: '',
    type: 'document',
    tags: [],
  })
  // Changes arrive in order, so once this last artifact is heard, the stream has caught up on
  // everything before it.
  await expect.poll(() => heard.at(-1)?.artifact, { timeout: 60_000 }).toBe(artifactId)
  stream.unsubscribe()
  const announced = heard.flatMap(item => item.artifact ?? [])
  expect(new Set(announced).size).toBe(announced.length)
  expect([...ids].filter(id => !announced.includes(id))).toEqual([])
})

it('stops on SIGTERM with everything in place', async () => {
  const ended = new Promise(resolve => child!.once('exit', resolve))
  child!.kill('SIGTERM')
  // A process ended by the signal itself would give null; 0 shows that the server shut down on its
  // own terms.
  expect(await ended).toBe(0)
})

/** SQLite's own first page, and nothing else. */
function withoutRecords(): Buffer {
  const db = new Database(':memory:')
  // Leaves a valid header page without any table.
  db.exec('CREATE TABLE one (a); DROP TABLE one')
  const file = db.serialize()
  db.close()
  // Written through a log beside it, as ours are.
  return file.fill(2, 18, 20)
}

/** A whole file of a version to come. */
async function ofNewerVersion(records: string) {
  const db = new Database(records)
  const version = db.pragma('user_version', { simple: true })
  db.pragma('user_version = 999')
  db.close()
  // Closing the last connection folds the log into the main file, so this read includes the 999.
  const newer = await readFile(records)
  const former = new Database(records)
  former.pragma(`user_version = ${version}`)
  former.close()
  return newer
}

/** As a failing disk leaves it, or a program that copied it while it was written. */
async function damagedWithin(records: string) {
  const file = await readFile(records)
  // Overwrites the last 81,920 bytes and leaves the header readable. A shorter file would make the
  // offset negative and throw.
  return file.fill('x', file.length - 20 * 4096)
}

const REPLACE = 'Put a whole copy in its place, or move the folder away to begin anew'

// The first two cases read the file that is there, so they must precede those that replace it with
// something unreadable.
it.each<[string, string, (records: string) => Buffer | null | Promise<Buffer>]>([
  ['is of a newer version', 'Update Quorvane', ofNewerVersion],
  ['is damaged in one place', REPLACE, damagedWithin],
  ['is empty', REPLACE, () => Buffer.of()],
  ['is damaged', REPLACE, () => Buffer.from('no records')],
  ['was copied without what lay beside it', REPLACE, withoutRecords],
  ['is missing', 'Put it or a whole copy back', () => null],
])('says in the window that the file of the records %s, and leaves it alone', async (_, help, damage) => {
  const records = join(folder, 'records.sqlite')
  const content = await damage(records)
  await (content === null ? rm(records) : writeFile(records, content))
  const address = await startServer()
  // As the page in a plain browser asks.
  const answer = await fetch(`${address}/at/${randomUUID()}/api/auth/get-session`)
  const { message } = (await answer.json()) as { message: string }
  expect(answer.status).toBe(503)
  expect(message).toContain(`in ${records}. ${help}`)
  const left = await readFile(records).catch(() => null)
  // Two buffers are compared by content, even empty ones; otherwise both must be null, so a
  // missing file must not have been created anew.
  expect(left && content ? left.equals(content) : left === content).toBe(true)
  child!.kill('SIGTERM')
  // The next case rewrites the file, which must not happen under a running server.
  await once(child!, 'exit')
})
