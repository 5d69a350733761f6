// A way down into a folder that nobody can bend. Another process may swap a folder for a link at any moment, so a path
// that was checked says nothing about the file that is opened a moment later. On Linux each step goes through the
// descriptor of the folder above, which no rename moves. Elsewhere the way is looked at again after each step, before
// a byte moves.
import { constants, type Stats } from 'node:fs'
import { type FileHandle, lstat, mkdir, open, readdir, rmdir, unlink } from 'node:fs/promises'
import path from 'node:path'

const { O_DIRECTORY, O_NOFOLLOW, O_NONBLOCK, O_RDONLY } = constants
const HAS_DESCRIPTOR_PATHS = process.platform === 'linux'

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? ''
const NOT_A_FOLDER = new Set(['ENOTDIR', 'ELOOP'])
/** Some versions of Node.js tell the disk on Windows only of what is open, and else 0. */
const same = (one: Stats, other: Stats) =>
  one.ino === other.ino && (one.dev === other.dev || one.dev === 0 || other.dev === 0)
const bent = () => new Error('This path is not a folder of the workspace.')

export class OpenFolder {
  private constructor(
    private readonly handle: FileHandle,
    private readonly place: string,
    private readonly above: OpenFolder | null,
  ) {}

  /** The workspace's own folder, which may be reached through links. */
  static async root(folder: string) {
    return new OpenFolder(await open(folder, O_RDONLY | O_DIRECTORY), folder, null)
  }

  /** Follows the names; `create` makes what is missing. Every folder on the way is closed again. */
  async below(names: string[], create = false): Promise<OpenFolder> {
    const [name, ...rest] = names
    if (name === undefined) return this
    const next = await this.enter(name, create)
    const last = await next.below(rest, create).catch(async error => {
      await next.handle.close()
      throw error
    })
    // Elsewhere than on Linux the last one still has to look at the whole way.
    if (last !== next && HAS_DESCRIPTOR_PATHS) await next.handle.close()
    return last
  }

  private async enter(name: string, create: boolean) {
    const place = this.path(name)
    if (create)
      await mkdir(place, { mode: 0o700 }).catch(error => {
        if (codeOf(error) !== 'EEXIST') throw error
      })
    const handle = await open(place, O_RDONLY | O_DIRECTORY | O_NOFOLLOW).catch(error => {
      throw NOT_A_FOLDER.has(codeOf(error)) ? bent() : error
    })
    const folder = new OpenFolder(handle, path.join(this.place, name), this)
    await folder.confirm().catch(async error => {
      await handle.close()
      throw error
    })
    return folder
  }

  /** Where something in this folder is reached. */
  path(name: string): string {
    return HAS_DESCRIPTOR_PATHS ? `/proc/self/fd/${this.handle.fd}/${name}` : path.join(this.place, name)
  }

  /** Whether the way down still leads here; a descriptor always does. */
  async confirm(): Promise<void> {
    if (HAS_DESCRIPTOR_PATHS || !this.above) return
    if (!same(await this.handle.stat(), await lstat(this.place))) throw bent()
    await this.above.confirm()
  }

  /** Opens a file of this folder, never through a link. */
  async open(name: string, flags: number, mode?: number): Promise<FileHandle> {
    const file = await open(this.path(name), flags | O_NOFOLLOW | O_NONBLOCK, mode)
    try {
      await this.confirm()
      if (!HAS_DESCRIPTOR_PATHS && !same(await file.stat(), await lstat(this.path(name)))) throw bent()
      return file
    } catch (error) {
      await file.close()
      throw error
    }
  }

  async list() {
    await this.confirm()
    const entries = await readdir(this.path('.'), { withFileTypes: true })
    await this.confirm()
    return entries
  }

  /** Removes a file, a link itself, or a folder with all that is in it. */
  async remove(name: string): Promise<void> {
    const folder = await this.enter(name, false).catch(() => null)
    await this.confirm()
    if (!folder) {
      await unlink(this.path(name)).catch(error => {
        if (codeOf(error) !== 'ENOENT') throw error
      })
      return
    }
    try {
      for (const entry of await folder.list()) await folder.remove(entry.name)
    } finally {
      await folder.handle.close()
    }
    await this.confirm()
    await rmdir(this.path(name))
  }

  async close(): Promise<void> {
    await this.handle.close().catch(() => {})
    if (!HAS_DESCRIPTOR_PATHS) await this.above?.close()
  }
}

/** Opens the way down for one operation, and closes it afterwards. */
export async function inFolder<T>(
  root: string,
  names: string[],
  use: (folder: OpenFolder) => Promise<T>,
  create = false,
): Promise<T> {
  const top = await OpenFolder.root(root)
  try {
    const folder = await top.below(names, create)
    try {
      return await use(folder)
    } finally {
      if (folder !== top) await folder.close()
    }
  } finally {
    await top.close()
  }
}
