// Most screens of a project are as they were at the last build. What was built from files that are unchanged since is
// taken from here, so that work grows with what changed and not with the project.
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { entryAt, quietly } from './durable.ts'
import { isSettled } from './file-memory.ts'
import { type FileVersion, sameVersion } from './operations.ts'

interface Remembered<T> {
  made: T
  size: number
  files: Map<string, FileVersion>
  /** The names in every folder where another file could take an import over. */
  folders: Map<string, string>
}

const namesIn = (folder: string): string => {
  let names = ''
  quietly(() => {
    names = readdirSync(folder).join('\0')
  })
  return names
}

/** "./Row" means Row.tsx before Row/index.tsx. */
const foldersOf = (file: string): string[] => {
  const folder = path.dirname(file)
  return path.basename(file).startsWith('index.') ? [folder, path.dirname(folder)] : [folder]
}

export class BuildMemory<T> {
  private readonly known = new Map<string, Remembered<T>>()
  private size = 0

  /** `budget` and the sizes given with each build share a unit. */
  constructor(private readonly budget: number) {}

  recall(key: string): T | undefined {
    const found = this.known.get(key)
    if (!found) return undefined
    this.forget(key, found)
    const isCurrent =
      [...found.files].every(([file, version]) => {
        const entry = entryAt(file)
        return entry && sameVersion(entry, version)
      }) && [...found.folders].every(([folder, names]) => namesIn(folder) === names)
    if (!isCurrent) return undefined
    this.add(key, found)
    return found.made
  }

  /** `files` are all that the build read and that can change; it began at `startedAt`. */
  keep(key: string, startedAt: number, files: readonly string[], made: T, size: number): void {
    const versions = new Map<string, FileVersion>()
    for (const file of files) {
      const entry = entryAt(file)
      if (!entry || !isSettled(entry, startedAt)) return
      versions.set(file, entry)
    }
    const folders = new Map(files.flatMap(foldersOf).map(folder => [folder, namesIn(folder)]))
    this.add(key, { made, size, files: versions, folders })
  }

  private add(key: string, entry: Remembered<T>): void {
    this.known.set(key, entry)
    this.size += entry.size
    for (const [oldest, { size }] of this.known) {
      if (this.size <= this.budget) break
      this.known.delete(oldest)
      this.size -= size
    }
  }

  private forget(key: string, { size }: Remembered<T>): void {
    this.known.delete(key)
    this.size -= size
  }
}
