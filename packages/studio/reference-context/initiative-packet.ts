// What an initiative hands to its design: the company's words and the production source that a design must fit.
import { z } from 'zod'
import { sha256 } from '../workspace/files/hashed.ts'
import { isReferencePath } from './reference-files.ts'

const MiB = 1024 ** 2
const MAX_FILE = 2 * MiB
export const MAX_SOURCES = 8 * MiB

const packet = z.looseObject({
  missionId: z.string().regex(/^[0-9a-f-]{36}$/i),
  packetHash: z.string().regex(/^[0-9a-f]{64}$/),
  workspaceContext: z.string().refine(text => Buffer.byteLength(text) <= MiB),
  files: z.array(z.looseObject({ path: z.unknown(), content: z.unknown(), sha256: z.unknown() })).max(2000),
  sourceOrigin: z.string().nullish(),
  sourcePaths: z.array(z.string()),
  /** What the product keeps closed, relative to its folder; a folder's path ends in "/". */
  ignoredPaths: z.array(z.string()).optional(),
})
export type InitiativeContextPacket = z.infer<typeof packet>

export function parsePacket(value: unknown): InitiativeContextPacket {
  const read = packet.safeParse(value)
  if (!read.success) throw new Error('Invalid Initiative design context')
  return read.data
}

/** A file as it is frozen in the working tree. */
export interface FrozenFile {
  path: string
  bytes: Buffer
  hash: string
}

/** The packet's files with their place under the references; nothing is written before all of them are judged. */
export function frozenSources({ files }: InitiativeContextPacket): FrozenFile[] {
  let total = 0
  return files.map(({ path, content, sha256: hash }) => {
    const isSource = typeof path === 'string' && isReferencePath(path) && path.startsWith('repositories/')
    if (!isSource || typeof content !== 'string' || sha256(Buffer.from(content)) !== hash)
      throw new Error('Invalid or changed frozen Initiative source')
    const bytes = Buffer.from(content)
    total += bytes.length
    if (bytes.length > MAX_FILE || total > MAX_SOURCES)
      throw new Error('Initiative design source exceeds 8 MiB')
    return { path: `references/${path}`, bytes, hash }
  })
}
