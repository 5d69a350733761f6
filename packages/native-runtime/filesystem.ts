// File operations that the API server asks of this device. They may touch one workspace's folder and nothing
// else, so no part of a path may be a link: a link could lead anywhere.
import { randomUUID } from 'node:crypto'
import { constants, existsSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'
import { inFolder, type OpenFolder } from './open-folder.ts'

const MAX_FILE_BYTES = 32 * 1024 * 1024

const relativePath = z
  .string()
  .max(1024)
  .refine(
    value =>
      !value.includes('\0') &&
      !value.includes('\\') &&
      !path.posix.isAbsolute(value) &&
      !/^[a-z]:/i.test(value),
    'Invalid workspace path.',
  )
  .transform(value => value.split('/').filter(part => part !== '' && part !== '.'))
  .refine(parts => !parts.includes('..'), 'Invalid workspace path.')

const operationSchema = z.discriminatedUnion('operation', [
  z.strictObject({ operation: z.literal('list'), payload: z.strictObject({ path: relativePath }) }),
  z.strictObject({ operation: z.literal('read'), payload: z.strictObject({ path: relativePath }) }),
  z.strictObject({
    operation: z.literal('write'),
    payload: z.strictObject({ path: relativePath, content: z.base64() }),
  }),
  z.strictObject({ operation: z.literal('remove'), payload: z.strictObject({ path: relativePath }) }),
])

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT'

async function list(folder: OpenFolder) {
  const entries = await folder.list()
  return entries
    .filter(entry => entry.isFile() || entry.isDirectory())
    .map(entry => ({ name: entry.name, kind: entry.isFile() ? ('file' as const) : ('folder' as const) }))
    .sort((a, b) => (a.name < b.name ? -1 : 1))
}

async function read(folder: OpenFolder, name: string) {
  const file = await folder.open(name, constants.O_RDONLY)
  try {
    const info = await file.stat()
    if (!info.isFile()) throw new Error('This path is not a file.')
    if (info.size > MAX_FILE_BYTES) throw new Error('This file is too large to send.')
    return { content: (await file.readFile()).toString('base64') }
  } finally {
    await file.close()
  }
}

async function write(folder: OpenFolder, name: string, bytes: Buffer) {
  const temporary = `.${name}.${randomUUID()}.tmp`
  try {
    const file = await folder.open(
      temporary,
      constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL,
      0o600,
    )
    try {
      await file.writeFile(bytes)
      await file.sync()
    } finally {
      await file.close()
    }
    await folder.confirm()
    await rename(folder.path(temporary), folder.path(name))
  } finally {
    await rm(folder.path(temporary), { force: true })
  }
  return { bytes: bytes.length }
}

export async function runFilesystemOperation(
  workspaceRoot: string,
  workspaceId: string,
  operation: string,
  payload: unknown,
) {
  const parsed = operationSchema.safeParse({ operation, payload })
  if (!parsed.success) throw new Error(`Invalid file operation for workspace ${workspaceId}.`)
  const request = parsed.data
  const { path: parts } = request.payload
  try {
    if (request.operation === 'list') {
      // The workspace's own folder comes into being with its first file.
      const isNew = !parts.length && !existsSync(workspaceRoot)
      return isNew ? [] : await inFolder(workspaceRoot, parts, list)
    }
    const name = parts.at(-1)
    if (name === undefined) throw new Error('Name a file or folder inside the workspace.')
    const folders = parts.slice(0, -1)
    switch (request.operation) {
      case 'read':
        return await inFolder(workspaceRoot, folders, folder => read(folder, name))
      case 'write': {
        const bytes = Buffer.from(request.payload.content, 'base64')
        if (bytes.length > MAX_FILE_BYTES) throw new Error('This file is too large to store.')
        await mkdir(workspaceRoot, { recursive: true, mode: 0o700 })
        return await inFolder(workspaceRoot, folders, folder => write(folder, name, bytes), true)
      }
      case 'remove':
        await inFolder(workspaceRoot, folders, folder => folder.remove(name))
        return {}
    }
  } catch (error) {
    if (isMissing(error)) throw new Error('This file or folder does not exist.')
    throw error
  }
}
