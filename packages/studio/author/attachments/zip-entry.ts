// Reads one file out of an archive in memory: enough for the text of a Word document, without a package for archives.
import { inflateRawSync } from 'node:zlib'

const END_RECORD = { signature: 0x06054b50, bytes: 22 }
const LONGEST_COMMENT = 65_535
const ENTRY = { signature: 0x02014b50, bytes: 46 }
const LOCAL_HEADER = { signature: 0x04034b50, bytes: 30 }

const startsRecord = (archive: Buffer, at: number, record: { signature: number; bytes: number }): boolean =>
  at + record.bytes <= archive.length && archive.readUInt32LE(at) === record.signature

function findEndRecord(archive: Buffer): number | undefined {
  const last = archive.length - END_RECORD.bytes
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--)
    if (startsRecord(archive, at, END_RECORD)) return at
  return undefined
}

/** Nothing for a missing entry, a broken archive, or contents of more than `maxBytes`. */
export function zipEntry(archive: Buffer, wanted: string, maxBytes: number): Buffer | undefined {
  const end = findEndRecord(archive)
  if (end === undefined) return undefined
  const entries = archive.readUInt16LE(end + 10)
  let at = archive.readUInt32LE(end + 16)
  for (let n = 0; n < entries; n++) {
    if (!startsRecord(archive, at, ENTRY)) return undefined
    const [name, extra, comment] = [28, 30, 32].map(offset => archive.readUInt16LE(at + offset))
    const nameStart = at + ENTRY.bytes
    if (archive.toString('utf8', nameStart, nameStart + name!) === wanted)
      return contents(archive, at, maxBytes)
    at = nameStart + name! + extra! + comment!
  }
  return undefined
}

/** The sizes in the local header may be missing, so the central entry's hold. */
function contents(archive: Buffer, entry: number, maxBytes: number): Buffer | undefined {
  const header = archive.readUInt32LE(entry + 42)
  if (!startsRecord(archive, header, LOCAL_HEADER)) return undefined
  const start =
    header + LOCAL_HEADER.bytes + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28)
  const data = archive.subarray(start, start + archive.readUInt32LE(entry + 20))
  switch (archive.readUInt16LE(entry + 10)) {
    case 0:
      return data.length <= maxBytes ? data : undefined
    case 8:
      try {
        return inflateRawSync(data, { maxOutputLength: maxBytes })
      } catch {
        return undefined
      }
    default:
      return undefined
  }
}
