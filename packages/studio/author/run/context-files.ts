// What the host lays down in the working tree for the author to read.
import { cpSync, rmSync } from 'node:fs'
import path from 'node:path'
import { entryAt } from '../../workspace/files/durable.ts'
import { safeFilesystem } from '../../workspace/files/safe-filesystem.ts'
import type { AuthorDocument, NativeCreatorDeps } from '../creator.ts'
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

export function placeContext(
  root: string,
  documents: readonly AuthorDocument[] | undefined,
  { contextFiles = {}, designTemplates, task }: NativeCreatorDeps,
): void {
  materializeDocuments(root, documents)
  for (const [given, text] of Object.entries(contextFiles)) {
    const file = normalizePath(given)
    if (!file.startsWith(`${CONTEXT}/`)) throw new Error(`Host context must be under ${CONTEXT}`)
    write(root, file, text)
  }
  if (!designTemplates || task) return
  // Afresh, so that a newer version of the application brings its newer templates.
  const templates = path.join(root, TEMPLATES_DIRECTORY)
  rmSync(templates, { recursive: true, force: true })
  cpSync(designTemplates, templates, { recursive: true })
}
