// What the host lays down in the working tree for the author to read.
import { cpSync, rmSync } from 'node:fs'
import path from 'node:path'
import { entryAt } from '../../workspace/files/durable.ts'
import { safeFilesystem } from '../../workspace/files/safe-filesystem.ts'
import type { AuthorDocument } from '../creator.ts'
import { ATTACHMENTS_DIRECTORY, CONTEXT, normalizePath, TEMPLATES_DIRECTORY } from '../paths.ts'

/** An author with a shell could have put a link in the context's place, to have the host write elsewhere. */
function removeLinks(root: string): void {
  for (const folder of ['.quorvane', CONTEXT, ATTACHMENTS_DIRECTORY])
    if (entryAt(path.join(root, folder))?.isSymbolicLink()) rmSync(path.join(root, folder))
}

const write = (root: string, file: string, contents: Uint8Array | string) => {
  const bytes = Buffer.from(contents)
  safeFilesystem.atomicWrite({
    root,
    path: path.join(root, file),
    bytes,
    maxBytes: bytes.length,
    label: file,
  })
}

/** Puts the founder's documents where the author's own tools read them; without any, their folder goes. */
export function materializeDocuments(root: string, documents: readonly AuthorDocument[] = []): void {
  removeLinks(root)
  rmSync(path.join(root, ATTACHMENTS_DIRECTORY), { recursive: true, force: true })
  for (const { name, bytes } of documents) write(root, `${ATTACHMENTS_DIRECTORY}/${name}`, bytes)
}

export function writeContextFiles(root: string, files: Readonly<Record<string, string>>): void {
  removeLinks(root)
  for (const [given, text] of Object.entries(files)) {
    const file = normalizePath(given)
    if (!file.startsWith(`${CONTEXT}/`)) throw new Error(`Host context must be under ${CONTEXT}`)
    write(root, file, text)
  }
}

/** Copied afresh, so that a newer version of the application brings its newer templates. */
export function placeDesignTemplates(root: string, templates: string): void {
  removeLinks(root)
  const folder = path.join(root, TEMPLATES_DIRECTORY)
  rmSync(folder, { recursive: true, force: true })
  cpSync(templates, folder, { recursive: true })
}
