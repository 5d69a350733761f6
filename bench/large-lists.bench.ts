// What years of work cost the screens that list it: each list against a bare server that answers with the same records.
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { startTestServer } from '../packages/api-server/testing/test-server.ts'
import { insertRecords, MANY } from './many-records.ts'

type Report = (line: { name: string; value: string; aim?: string }) => void

/**
 * Odd, so the median is the fifth smallest of nine measured times.
 */
const ROUNDS = 9

/**
 * Fetches each list once, untimed, and hands that very answer to a bare server. The ratio
 * therefore shows what the API adds to sending the same JSON over HTTP. All the lists are read
 * from one store, filled once.
 */
export default async function largeLists(report: Report) {
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-bench-'))
  const server = await startTestServer({ folder })
  try {
    const { token, workspace, workspaceSlug } = await server.founder('bench@example.com')
    insertRecords(server.server.services.store, workspace.id)
    // That took so long that the connection ended, which is noticed only now.
    await wait(100)
    const headers = { authorization: `Bearer ${token}` }
    for (const [name, procedure, input, aim] of [
      ['board of initiatives', 'listMissionBoard', {}, '≤ 5'],
      ['finished Builds', 'listBuildSessions', { completed: true }, '≤ 8'],
      ['list of ads', 'listAds', { input: { days: 28 } }, '≤ 10'],
      ['designs', 'listWorkspaceDesigns', {}, '≤ 8'],
      ['queue of decisions', 'listDecisionQueue', {}, '≤ 5'],
      ['posts', 'listSocialPosts', {}, '≤ 6'],
      ['results of posts', 'listSocialResults', {}, '≤ 10'],
    ] as const) {
      // The slug goes beside the procedure's own input; for ads that input has a nested `input` of
      // its own.
      const asked = encodeURIComponent(JSON.stringify({ workspaceSlug, ...input }))
      const ours = `${server.address}/trpc/${procedure}?input=${asked}`
      const bare = await serveRecords(await (await fetch(ours, { headers })).json())
      const times: number[] = []
      const floors: number[] = []
      let bytes = 0
      for (let round = 0; round < ROUNDS; round++) {
        // Floor and list alternate, so that a busy moment does not weigh on one of them alone.
        floors.push((await timed(bare.address, {})).ms)
        const answer = await timed(ours, headers)
        times.push(answer.ms)
        bytes = answer.bytes
      }
      bare.close()
      const [list, floor] = [median(times), median(floors)]
      report({
        name: `${name}, ${MANY.toLocaleString('en')} / the same records from a bare server`,
        value: `${(list / floor).toFixed(1)} times (${list.toFixed(0)} / ${floor.toFixed(0)} ms, ${(bytes / 1000).toFixed(0)} kB)`,
        aim,
      })
    }
  } finally {
    // The server goes first, so that its folder is no longer in use when it is removed, also after
    // a failure.
    await server.close()
    await rm(folder, { recursive: true, force: true })
  }
}

/**
 * The body is read to its end but not parsed, so the time covers the whole transfer and no work on
 * the records. A refusal throws with its text, as a quick error would otherwise pass for a quick
 * list.
 */
async function timed(url: string, headers: Record<string, string>) {
  const began = performance.now()
  const answer = await fetch(url, { headers })
  if (!answer.ok) throw new Error(`${url} answered ${answer.status}: ${await answer.text()}`)
  const { byteLength: bytes } = await answer.arrayBuffer()
  return { ms: performance.now() - began, bytes }
}

/**
 * Turns the records into JSON anew for each request, so that the floor includes this cost too.
 */
async function serveRecords(records: unknown) {
  const server = createServer((_, response) => response.end(JSON.stringify(records)))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      // `fetch` keeps its connections alive, and `close` by itself would wait for them.
      server.closeAllConnections()
      server.close()
    },
  }
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!
