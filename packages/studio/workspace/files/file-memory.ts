import { type FileVersion, sameVersion, versionOf } from './operations.ts'

/** A file touched in the clock's last tick could change again without a new time; some disks tick in seconds. */
export const isSettled = ({ ctimeMs }: FileVersion, readAt: number): boolean =>
  readAt - ctimeMs > (Number.isInteger(ctimeMs) ? 2500 : 20)

/** What was learnt from a file's contents holds while its identity, size and times are unchanged. */
export class FileMemory<T> {
  private readonly known = new Map<string, { version: FileVersion; learnt: T }>()

  constructor(private readonly most: number) {}

  recall(path: string, entry: FileVersion): T | undefined {
    const found = this.known.get(path)
    return found && sameVersion(found.version, entry) ? found.learnt : undefined
  }

  /** `entry` is the file as it was just before it was read, at the time `readAt`. */
  keep(path: string, entry: FileVersion, readAt: number, learnt: T): void {
    if (!isSettled(entry, readAt)) return
    if (this.known.size >= this.most) this.known.clear()
    this.known.set(path, { version: versionOf(entry), learnt })
  }
}
