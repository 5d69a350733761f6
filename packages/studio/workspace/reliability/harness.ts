import { execFile } from 'node:child_process'
import { cpSync, mkdtempSync, rmSync, statfsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { build } from 'esbuild'
import { WorkspaceStore } from '../store/workspace-store.ts'
import { type Change, changes, describe, prepare } from './scenarios.ts'

const here = dirname(fileURLToPath(import.meta.url))
const run = promisify(execFile)

export const everyChange = Object.keys(changes) as Change[]

export interface FileOperation {
  name: string
  paths: string[]
  /** It can leave other files behind than it found. */
  isChange: boolean
}

const MEMORY_DISK = '/dev/shm'

/** Memory keeps what a killed process wrote as well as a disk does, and thousands of flushes cost nothing there. */
function quickDisk(): string {
  try {
    const { bavail, bsize } = statfsSync(MEMORY_DISK)
    return bavail * bsize > 256 * 1024 * 1024 ? MEMORY_DISK : tmpdir()
  } catch {
    return tmpdir()
  }
}

/** A prepared store, copies of it to work on, and processes whose file operations can be made to fail. */
export class Harness {
  private readonly folder = mkdtempSync(join(quickDisk(), 'studio-reliability-'))
  private readonly worker = join(this.folder, 'worker.mjs')
  readonly fixture = join(this.folder, 'fixture')
  private copies = 0
  before = ''

  async start(): Promise<void> {
    await build({
      entryPoints: [join(here, 'worker.ts')],
      outfile: this.worker,
      bundle: true,
      platform: 'node',
      format: 'esm',
      tsconfig: join(here, '../../../../tsconfig.node.json'),
    })
    prepare(this.fixture)
    this.before = describe(new WorkspaceStore(this.fixture))
  }

  stop(): void {
    rmSync(this.folder, { recursive: true, force: true })
  }

  copy(): string {
    const root = join(this.folder, `copy-${this.copies++}`)
    cpSync(this.fixture, root, { recursive: true })
    return root
  }

  /** How the store looks after a change that nothing disturbed. */
  after(change: Change): string {
    const store = new WorkspaceStore(this.copy())
    changes[change](store)
    return describe(store)
  }

  async ask<T>(...task: unknown[]): Promise<T> {
    const preload = join(here, 'faults.mjs')
    const parameters = ['--import', preload, this.worker, JSON.stringify(task)]
    const { stdout } = await run(process.execPath, parameters, { maxBuffer: 1 << 26 })
    return JSON.parse(stdout)
  }
}
