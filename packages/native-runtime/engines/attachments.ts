import { readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import type { AgentMessage, AgentTurn } from './engine.ts'

type Attachment = AgentMessage['attachments'][number]

const PICTURES = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp'])
/** What models take inside a message; the agent opens a larger one as a file. */
const MAX_PICTURE_BYTES = 3_500_000

export async function isPicture({ path, mediaType }: Attachment) {
  return PICTURES.has(mediaType) && (await stat(path)).size <= MAX_PICTURE_BYTES
}

export const asBase64 = ({ path }: Attachment) => readFile(path, 'base64')

/** The words of a message, with the way to each file that comes with it. */
export function textWithFiles({ text, attachments }: AgentMessage) {
  if (attachments.length === 0) return text
  const files = attachments.map(({ name, path }) => `- ${name}: ${path}`)
  return [text, `Attached files:\n${files.join('\n')}`].filter(Boolean).join('\n\n')
}

/** Folders beside the working folder that the agent may read. */
export const readableFolders = ({ readable = [], message }: AgentTurn) => [
  ...new Set([...readable, ...message.attachments.map(file => path.dirname(file.path))]),
]
