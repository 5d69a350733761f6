import { randomUUID } from 'node:crypto'
import { linkSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import type { StudioAttachment } from '@shared/studio/generation.ts'
import type { ConversationAttachment, ConversationMessage } from '@shared/studio/project.ts'
import { codeOf, entryAt, flushFolder, quietly, writeFlushed } from '../files/durable.ts'
import { sha256 } from '../files/hashed.ts'
import { writeJsonAtomically } from '../files/json.ts'
import { decodeDataUrl, toDataUrl } from './data-url.ts'
import { SHA256 } from './identifiers.ts'
import type { ProjectReads } from './project-reads.ts'
import { isConversationMessage } from './records.ts'

const MAX_IMAGES = 12
const MAX_IMAGE_BYTES = 8 * 1024 * 1024

type Stored =
  { kind: 'messages'; messages: ConversationMessage[] } | { kind: 'unparsable' } | { kind: 'invalid' }

function parseConversation(text: string): Stored {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    return { kind: 'unparsable' }
  }
  return Array.isArray(value) && value.every(isConversationMessage)
    ? { kind: 'messages', messages: value }
    : { kind: 'invalid' }
}

/** The stored text, or nothing for a missing file. */
function readText(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return undefined
    throw error
  }
}

const messagesOf = (stored: Stored): ConversationMessage[] => {
  if (stored.kind === 'invalid') throw new Error('Invalid workspace conversation')
  return stored.kind === 'messages' ? stored.messages : []
}

export function readConversation(store: ProjectReads, setId: string): ConversationMessage[] {
  store.requireSet(setId)
  let text: string | undefined
  quietly(() => {
    text = readText(store.conversationPath(setId))
  })
  return text === undefined ? [] : messagesOf(parseConversation(text))
}

export function appendConversation(
  store: ProjectReads,
  setId: string,
  message: ConversationMessage,
): ConversationMessage[] {
  if (!isConversationMessage(message)) throw new Error('Invalid workspace conversation message')
  store.requireSet(setId)
  const path = store.conversationPath(setId)
  const stored = storedForWriting(path)
  const messages = [...(stored ? messagesOf(stored) : []), message]
  if (stored?.kind === 'unparsable') setAside(path)
  writeJsonAtomically(path, messages)
  return messages
}

export function clearConversation(store: ProjectReads, setId: string): void {
  store.requireSet(setId)
  const path = store.conversationPath(setId)
  const stored = storedForWriting(path)
  if (stored && stored.kind !== 'messages') setAside(path)
  writeJsonAtomically(path, [])
}

/** Failures that say nothing about the file itself: the founder tries again. */
const PASSING = new Set(['EMFILE', 'ENFILE', 'EAGAIN', 'EBUSY', 'ENOMEM', 'EINTR', 'EIO'])

/** Like reading, but a file that can't be read is never mistaken for one that isn't there. */
function storedForWriting(path: string): Stored | undefined {
  const read = () => {
    const text = readText(path)
    return text === undefined ? undefined : parseConversation(text)
  }
  try {
    return read()
  } catch (error) {
    if (PASSING.has(codeOf(error) ?? '')) throw error
  }
  try {
    return read()
  } catch {
    return { kind: 'unparsable' }
  }
}

/** Kept beside the new conversation, so that it can still be mended by hand. */
const setAside = (path: string): void =>
  renameSync(path, path.replace(/\.json$/, `.unreadable-${randomUUID()}.json`))

export function conversationImagePath(store: ProjectReads, setId: string, hash: string): string {
  if (!SHA256.test(hash)) throw new Error('Invalid image reference')
  return store.linkSafePath(setId, 'conversation-images', hash)
}

export function saveConversationImages(
  store: ProjectReads,
  setId: string,
  images: readonly StudioAttachment[],
): ConversationAttachment[] {
  store.requireSet(setId)
  if (images.length > MAX_IMAGES) throw new Error('Too many image attachments')
  return images.map(({ name, mediaType, dataUrl }) => {
    const image = decodeDataUrl(dataUrl)
    if (
      !image?.mediaType.startsWith('image/') ||
      image.mediaType !== mediaType ||
      image.bytes.length === 0 ||
      image.bytes.length > MAX_IMAGE_BYTES
    )
      throw new Error('Invalid image attachment')
    const hash = sha256(image.bytes)
    publishFile(conversationImagePath(store, setId, hash), image.bytes)
    return { name, mediaType, sha256: hash }
  })
}

/** Kept beside the images, so that another try of the turn can be given them again. */
export function saveConversationDocuments(
  store: ProjectReads,
  setId: string,
  documents: readonly { name: string; mediaType: string; bytes: Uint8Array }[],
): ConversationAttachment[] {
  return documents.map(({ name, mediaType, bytes }) => {
    const hash = sha256(bytes)
    publishFile(conversationImagePath(store, setId, hash), bytes)
    return { name, mediaType, sha256: hash }
  })
}

/** A partial file never stands under its final name; the same one saved at the same time is a success. */
function publishFile(path: string, bytes: Uint8Array): void {
  if (entryAt(path)) return
  const folder = dirname(path)
  mkdirSync(folder, { recursive: true })
  const temporary = `${path}.${randomUUID()}.tmp`
  try {
    writeFlushed(add => add(temporary, bytes))
    linkSync(temporary, path)
    quietly(() => flushFolder(folder))
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error
  } finally {
    quietly(() => rmSync(temporary, { force: true }))
  }
}

/** The data address of an image; nothing for one that is damaged or gone, or that no message has. */
export function readConversationImage(store: ProjectReads, setId: string, hash: string): string | undefined {
  const images = readConversation(store, setId).flatMap(({ attachments = [] }) => attachments)
  const image = images.find(({ sha256 }) => sha256 === hash)
  const bytes = image && readConversationFile(store, setId, image)
  return bytes && toDataUrl(image.mediaType, bytes)
}

/** Nothing for one that is damaged or gone. */
export function readConversationFile(
  store: ProjectReads,
  setId: string,
  { sha256: hash }: ConversationAttachment,
): Buffer | undefined {
  try {
    const bytes = readFileSync(conversationImagePath(store, setId, hash))
    return sha256(bytes) === hash ? bytes : undefined
  } catch {
    return undefined
  }
}
