import { randomUUID } from 'node:crypto'
import { lstatSync, readFileSync, unlinkSync } from 'node:fs'
import { z } from 'zod'
import { entryAt } from '../files/durable.ts'

const LOCK_KINDS = [
  'project-manifest',
  'design-system-head',
  'design-system-catalog',
  'design-system-official',
  'design-system-shadow',
  'design-system-journal',
] as const
export type LockKind = (typeof LOCK_KINDS)[number]

/** Tells this run of the process from a later one with the same process id. */
export const LOCK_SESSION = randomUUID()

const SESSION = '[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}'

const lockOwner = z.strictObject({
  schemaVersion: z.literal(1),
  owner: z.literal('quorvane-desktop'),
  pid: z.int().min(1),
  session: z.string().regex(new RegExp(`^${SESSION}$`)),
  kind: z.enum(LOCK_KINDS),
})
export type LockOwner = z.infer<typeof lockOwner>

export const thisOwner = (kind: LockKind): LockOwner => ({
  schemaVersion: 1,
  owner: 'quorvane-desktop',
  pid: process.pid,
  session: LOCK_SESSION,
  kind,
})

export const sameOwner = (a: LockOwner, b: LockOwner): boolean =>
  a.pid === b.pid && a.session === b.session && a.kind === b.kind

/** The owner record that a file holds, or nothing when it holds no valid one. */
export function readOwner(path: string): LockOwner | undefined {
  try {
    return lockOwner.safeParse(JSON.parse(readFileSync(path, 'utf8'))).data
  } catch {
    return undefined
  }
}

const LOCK_OWNER_MARKER = '.quorvane-lock-owner-'
const LOCK_TEMP_MARKER = '.quorvane-lock-tmp-'

export const ownerTemplateName = ({ kind, pid, session }: LockOwner): string =>
  `${LOCK_OWNER_MARKER}${kind}-${pid}-${session}`
export const capabilityName = ({ kind, pid, session }: LockOwner): string =>
  `${LOCK_TEMP_MARKER}${kind}-${pid}-${session}-${randomUUID()}`

const NAME = `(${LOCK_KINDS.join('|')})-([1-9]\\d*)-(${SESSION})`
const LOCK_OWNER_IDENTITY = new RegExp(`^\\${LOCK_OWNER_MARKER}${NAME}$`)
const LOCK_TEMP_IDENTITY = new RegExp(`^\\${LOCK_TEMP_MARKER}${NAME}-${SESSION}$`)

/** Whose lock temporary a file name says it is. */
export function ownerInName(name: string): Pick<LockOwner, 'kind' | 'pid' | 'session'> | undefined {
  const match = LOCK_TEMP_IDENTITY.exec(name) ?? LOCK_OWNER_IDENTITY.exec(name)
  const pid = Number(match?.[2])
  return match && Number.isSafeInteger(pid)
    ? { kind: match[1] as LockKind, pid, session: match[3]! }
    : undefined
}

export interface ObservedFile {
  device: number
  inode: number
  size: number
}

/** Anything but a regular file counts as not there. */
export function observedRegularFile(path: string): ObservedFile | undefined {
  try {
    const entry = lstatSync(path)
    return entry.isFile() ? { device: entry.dev, inode: entry.ino, size: entry.size } : undefined
  } catch {
    return undefined
  }
}

export const sameFile = (a: ObservedFile | undefined, b: Omit<ObservedFile, 'size'>): boolean =>
  a?.device === b.device && a.inode === b.inode

/** Deletes the file only while it is still the observed one; a disk that is busy for a moment gets a second try. */
export function removeObserved(path: string, observed: Omit<ObservedFile, 'size'>): void {
  const remove = () => {
    const entry = entryAt(path)
    if (entry?.isFile() && entry.dev === observed.device && entry.ino === observed.inode) unlinkSync(path)
  }
  try {
    remove()
  } catch {
    remove()
  }
}
