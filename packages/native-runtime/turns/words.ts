// Puts together what an agent reads at the start of its turn and while it works.
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { TurnMessage, TurnRequest } from '@quorvane/api-server'
import type { AgentMessage } from '../engines/engine.ts'
import { exists } from '../exists.ts'

export type ReadFile = (mediaId: string) => Promise<ReadableStream<Uint8Array>>

/** The first words of a turn; `afresh` when the agent tool remembers nothing of the conversation. */
export async function openingWords(
  request: TurnRequest,
  { afresh, notice }: { afresh: boolean; notice: string | null },
  files: { folder: string; read: ReadFile },
): Promise<AgentMessage> {
  const said = await spoken(request.messages, files)
  if (request.isCommand) return { ...said, isCommand: true }
  const history = afresh && request.history && `# What was said so far\n${request.history}`
  const before = [request.situation, history, notice].filter(Boolean).join('\n\n')
  const isNews = !afresh && request.messages.every(({ from }) => from === 'quorvane')
  return { ...said, isNews, text: before ? `${before}\n\n# New message\n${said.text}` : said.text }
}

export async function spoken(
  messages: TurnMessage[],
  { folder, read }: { folder: string; read: ReadFile },
): Promise<AgentMessage> {
  const attachments = messages.flatMap(message => message.attachments)
  return {
    text: messages
      .map(({ from, content, saidAt }) => {
        const text = from === 'founder' ? content : `[Quorvane] ${content}`
        return saidAt ? `${text}\n(said ${saidAt})` : text
      })
      .join('\n\n'),
    attachments: await Promise.all(
      attachments.map(async ({ id, title, mimeType }) => {
        const file = path.join(folder, id, fileName(title))
        if (!(await exists(file))) await fetchTo(file, () => read(id))
        return { path: file, mediaType: mimeType, name: title }
      }),
    ),
  }
}

const fileName = (title: string) =>
  title
    .replace(/[^\p{L}\p{N}._ -]/gu, '_')
    .replace(/^[.\s]+/, '')
    .slice(-100) || 'file'

async function fetchTo(file: string, read: () => Promise<ReadableStream<Uint8Array>>) {
  await mkdir(path.dirname(file), { recursive: true, mode: 0o700 })
  const unfinished = `${file}.part`
  try {
    // The folder keeps others out. A copy in a product keeps the file's mode, and there a web server reads it.
    await writeFile(unfinished, (await read()) as never)
    await rename(unfinished, file)
  } finally {
    await rm(unfinished, { force: true })
  }
}
