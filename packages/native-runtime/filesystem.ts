// File operations that the API server asks of this device. They may touch one workspace's folder and nothing
// else, so no part of a path may be a link: a link could lead anywhere.

import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { lstat, mkdir, open, readdir, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { z } from 'zod'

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

/** The real path of the parts below the root; refuses any link on the way. `create` makes missing folders. */
async function walk(root: string, folders: string[], create: boolean) {
  let place = root
  for (const part of folders) {
    place = path.join(place, part)
    if (create) await mkdir(place, { mode: 0o700 }).catch(ignoreExisting)
    const info = await lstat(place)
    if (!info.isDirectory()) throw new Error('This path is not a folder of the workspace.')
  }
  return place
}

function ignoreExisting(error: NodeJS.ErrnoException) {
  if (error.code !== 'EEXIST') throw error
}

async function list(root: string, parts: string[]) {
  const folder = await walk(root, parts, false)
  const entries = await readdir(folder, { withFileTypes: true }).catch(error => {
    if (folder === root && isMissing(error)) return []
    throw error
  })
  return entries
    .filter(entry => entry.isFile() || entry.isDirectory())
    .map(entry => ({ name: entry.name, kind: entry.isFile() ? ('file' as const) : ('folder' as const) }))
    .sort((a, b) => (a.name < b.name ? -1 : 1))
}

async function read(root: string, folders: string[], name: string) {
  const folder = await walk(root, folders, false)
  const file = await open(
    path.join(folder, name),
    constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK,
  )
  try {
    const info = await file.stat()
    if (!info.isFile()) throw new Error('This path is not a file.')
    if (info.size > MAX_FILE_BYTES) throw new Error('This file is too large to send.')
    return { content: (await file.readFile()).toString('base64') }
  } finally {
    await file.close()
  }
}

async function write(root: string, folders: string[], name: string, content: string) {
  const bytes = Buffer.from(content, 'base64')
  if (bytes.length > MAX_FILE_BYTES) throw new Error('This file is too large to store.')
  // The workspace's own folder comes into being with its first file.
  await mkdir(root, { recursive: true, mode: 0o700 })
  const folder = await walk(root, folders, true)
  const temporary = path.join(folder, `.${name}.${randomUUID()}.tmp`)
  try {
    const file = await open(temporary, 'wx', 0o600)
    try {
      await file.writeFile(bytes)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(temporary, path.join(folder, name))
  } finally {
    await rm(temporary, { force: true })
  }
  return { bytes: bytes.length }
}

async function remove(root: string, folders: string[], name: string) {
  const folder = await walk(root, folders, false)
  await rm(path.join(folder, name), { recursive: true, force: true })
  return {}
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
    if (request.operation === 'list') return await list(workspaceRoot, parts)
    const name = parts.at(-1)
    if (name === undefined) throw new Error('Name a file or folder inside the workspace.')
    const folders = parts.slice(0, -1)
    switch (request.operation) {
      case 'read':
        return await read(workspaceRoot, folders, name)
      case 'write':
        return await write(workspaceRoot, folders, name, request.payload.content)
      case 'remove':
        return await remove(workspaceRoot, folders, name)
    }
  } catch (error) {
    if (isMissing(error)) throw new Error('This file or folder does not exist.')
    throw error
  }
}
