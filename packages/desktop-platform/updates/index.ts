// Replaces the installed folder by a newer one. Nothing of a download runs before its hash is proved, and the
// running application is never touched: the swap happens after it has ended.
import { execFile, spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createWriteStream, existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import type { UpdateClient } from '../platform.ts'
import type { Release } from './feed.ts'

export interface UpdateOptions {
  installedFolder: string
  /** Holds `app-update.yml` in a build that may update itself. */
  resources: string
  version: string
  /** Asks the application to quit; its own drain may take its time. */
  quit(): void
}

async function fetchProved(release: Release, target: string) {
  const answer = await fetch(release.url, { redirect: 'error', signal: AbortSignal.timeout(30 * 60_000) })
  if (!answer.ok || !answer.body) throw new Error(`The update archive answered ${answer.status}.`)
  const hash = createHash('sha256')
  let size = 0
  const proof = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      size += chunk.length
      hash.update(chunk)
      done(size > release.size ? new Error('The update archive is larger than announced.') : null, chunk)
    },
  })
  await pipeline(Readable.fromWeb(answer.body as never), proof, createWriteStream(target, { mode: 0o600 }))
  if (hash.digest('hex') !== release.sha256)
    throw new Error('The update archive does not match its checksum.')
}

export function createUpdateClient({
  installedFolder,
  resources,
  version,
  quit,
}: UpdateOptions): UpdateClient {
  // Beside the installed folder, so that the swap is a rename on one disk.
  const staging = `${installedFolder}.update`
  const next = path.join(staging, 'next')
  let found: Release | undefined
  let ready = false

  return {
    supported: existsSync(path.join(resources, 'app-update.yml')),
    async check(feedUrl) {
      // Loaded at the first check: the application starts without a schema library.
      const { readFeed } = await import('./feed.ts')
      found = await readFeed(feedUrl, version)
      return found ? { available: true, version: found.version } : { available: false }
    },
    async download() {
      if (!found) throw new Error('There is no update to download.')
      ready = false
      await rm(staging, { recursive: true, force: true })
      await mkdir(next, { recursive: true, mode: 0o755 })
      const archive = path.join(staging, 'archive.tar.gz')
      await fetchProved(found, archive)
      // Some take the "C:" of a whole path for the name of another machine.
      const args = ['-xzf', path.basename(archive), '-C', path.basename(next), '--strip-components=1']
      await promisify(execFile)('tar', args, { cwd: staging })
      await rm(archive)
      if (!existsSync(path.join(next, 'main/main.js'))) throw new Error('The update archive is incomplete.')
      ready = true
    },
    quitAndInstall() {
      if (!ready) throw new Error('There is no downloaded update.')
      // Asked twice while the application drains, it is still one installation.
      ready = false
      process.once('exit', () => {
        spawn(
          process.execPath,
          [path.join(next, 'install-update.mjs'), String(process.pid), installedFolder, staging],
          {
            detached: true,
            stdio: 'ignore',
            cwd: path.dirname(installedFolder),
          },
        ).unref()
      })
      quit()
    },
  }
}
