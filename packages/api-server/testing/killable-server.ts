// The server against stand-ins for what it pays and publishes through, to be killed at any moment and started again.
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
// @ts-expect-error: the build scripts are plain JavaScript.
import { bundleForNode } from '../../../scripts/bundle.mjs'
import { greyPicture } from './grey-picture.ts'
import { type Client, connect } from './test-server.ts'

const NOWHERE = 'http://127.0.0.1:1'

/** Built once for a test file, under a name of its own. */
export async function killableServer(name: string) {
  const bundle = join(import.meta.dirname, '../../../.cache', name)
  await bundleForNode({
    entries: { server: 'packages/api-server/testing/server-with-stand-ins.ts' },
    outdir: bundle,
  })
  return async ({ fal = NOWHERE, zernio = NOWHERE }) => {
    const folder = await mkdtemp(join(tmpdir(), `quorvane-${name}-`))
    let server: ChildProcess | undefined
    let place = { address: '', token: '' }

    async function kill() {
      if (!server || server.exitCode !== null || server.signalCode !== null) return
      const ended = once(server, 'exit')
      server.kill('SIGKILL')
      await ended
    }
    return {
      kill,
      async start(): Promise<Client> {
        server = spawn(process.execPath, [join(bundle, 'server.js'), folder, fal, zernio], {
          stdio: ['ignore', 'pipe', 'ignore'],
        })
        let said = ''
        for await (const piece of server.stdout!) {
          said += piece
          const [, address, token] = /ready (\S+) (\S+)\n/.exec(said) ?? []
          if (!address || !token) continue
          place = { address, token }
          return connect(address, token)
        }
        throw new Error('The server ended before it was ready.')
      },
      /** Puts a picture into the library. */
      async picture(client: Client, workspaceSlug: string): Promise<string> {
        const form = new FormData()
        form.set('workspaceSlug', workspaceSlug)
        form.set('kind', 'media')
        form.set('file', new Blob([new Uint8Array(await greyPicture())]), 'pier.png')
        const headers = { authorization: `Bearer ${place.token}` }
        const answer = await fetch(`${place.address}/upload`, { method: 'POST', headers, body: form })
        const { key: storageKey } = (await answer.json()) as { key: string }
        const saved = { workspaceSlug, title: 'Pier', storageKey, mimeType: '' }
        return (await client.uploadMedia.mutate(saved)).id
      },
      async close() {
        await kill()
        await rm(folder, { recursive: true, force: true })
      },
    }
  }
}
export type KillableServer = Awaited<ReturnType<Awaited<ReturnType<typeof killableServer>>>>
