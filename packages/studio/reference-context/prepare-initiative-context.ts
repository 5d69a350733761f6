// Freezes what an initiative's design is made against, once for a project, and brings it up to date with later turns.
import { statSync } from 'node:fs'
import type { ExecutePreview } from '../preview/preview.ts'
import type { ActiveTheme } from '../theme/metadata.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { readJson, writePrivateJson } from '../workspace/files/json.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import {
  type FrozenFile,
  frozenSources,
  type InitiativeContextPacket,
  MAX_SOURCES,
  parsePacket,
} from './initiative-packet.ts'
import { put } from './reference-files.ts'
import { designAuthority, referenceIndex, workspaceContextIn } from './reference-texts.ts'
import { readNativeSourceContext, type SourceContext, writeSourceContext } from './source-context.ts'
import {
  authorityNote,
  designSources,
  findVisualAuthority,
  referenceScreens,
  renderReference,
  type VisualAuthority,
  type VisualReference,
} from './visual-authority.ts'

const MAX_PACKET = 32 * 1024 ** 2
const INDEX = 'REFERENCE_INDEX.md'
const THEME = 'references/theme.css'

export interface InitiativeContextInput {
  store: WorkspaceStore
  projectId: string
  packet: unknown
  activeTheme: ActiveTheme | null
  /** What the turn asks for; picks the references that matter. */
  prompt: string
  modelId: string
  execute: ExecutePreview
  visualReferences?: readonly VisualReference[]
}

interface Receipt {
  missionId: string
  packetHash: string
  sourcePaths: string[]
  sourceFiles: number
  sourceBytes: number
}

const receiptFile = (store: WorkspaceStore, projectId: string) =>
  store.contextPath(projectId, 'initiative-source.json')

export async function prepareInitiativeContext(input: InitiativeContextInput): Promise<SourceContext> {
  const { store, projectId } = input
  const { workspaceSlug } = store.requireSet(projectId)
  if (!workspaceSlug) throw new Error('Initiative design project requires a workspace')
  const packet = parsePacket(input.packet)
  const sources = frozenSources(packet)
  const receipt = readJson(receiptFile(store, projectId)) as Receipt | undefined
  if (receipt) return refresh(store, projectId, packet, sources, receipt)
  // An adopted project brought its own authority along.
  return readNativeSourceContext(store, projectId) ?? freeze(input, workspaceSlug, packet, sources)
}

const sizeOf = (files: readonly FrozenFile[]) => files.reduce((sum, file) => sum + file.bytes.length, 0)

/** New and changed production files are added, the workspace's words follow the packet, all else stays as frozen. */
function refresh(
  store: WorkspaceStore,
  projectId: string,
  packet: InitiativeContextPacket,
  sources: readonly FrozenFile[],
  receipt: Receipt,
): SourceContext {
  if (receipt.missionId !== packet.missionId)
    throw new Error('This design project belongs to a different Initiative context')
  const context = readNativeSourceContext(store, projectId)
  if (!context) throw new Error('Frozen Initiative design context is unavailable')
  const root = store.workspacePath(projectId)
  const hashes = { ...context.fileHashes }
  const updates = sources.filter(({ path, hash }) => hashes[path] !== hash)
  let { references } = context

  if (updates.length) {
    const updated = new Set(updates.map(({ path }) => path))
    const kept = Object.keys(hashes).filter(
      path => path.startsWith('references/repositories/') && !updated.has(path),
    )
    const bytes =
      kept.reduce((sum, path) => sum + statSync(store.workspacePath(projectId, path)).size, 0) +
      sizeOf(updates)
    if (bytes > MAX_SOURCES) throw new Error('Accumulated Initiative design source exceeds 8 MiB')
    for (const { path, bytes: content, hash } of updates) {
      put(root, path, content)
      hashes[path] = hash
    }
    const lines = updates.map(({ path }) => `- ${path}`)
    references += `\n\n## Current production source revision ${packet.packetHash}\n${lines.join('\n')}\n`
    const paths = [...kept, ...updated].map(path => path.slice('references/'.length)).sort()
    writePrivateJson(receiptFile(store, projectId), {
      ...receipt,
      packetHash: packet.packetHash,
      sourcePaths: paths,
      sourceFiles: paths.length,
      sourceBytes: bytes,
    })
  }

  const prior = context.workspaceContext ?? workspaceContextIn(references)
  // Between the index's own paragraphs: short words may stand in those as well.
  const place = (words: string) => `\n\n${words}\n\n`
  const isReplaced = !!prior && prior !== packet.workspaceContext && references.includes(place(prior))
  if (isReplaced) references = references.replace(place(prior), () => place(packet.workspaceContext))
  const next = { ...context, references, workspaceContext: packet.workspaceContext, fileHashes: hashes }
  if (updates.length || isReplaced || context.workspaceContext !== packet.workspaceContext) {
    put(root, INDEX, references)
    writeSourceContext(store, projectId, next)
  }
  return next
}

async function freeze(
  { store, projectId, activeTheme, prompt, modelId, execute, visualReferences = [] }: InitiativeContextInput,
  workspaceSlug: string,
  packet: InitiativeContextPacket,
  sources: readonly FrozenFile[],
): Promise<SourceContext> {
  const root = store.workspacePath(projectId)
  const authority = findVisualAuthority(store, workspaceSlug, activeTheme, visualReferences, prompt)
  const { project, remote } = authority
  const files = [...sources, ...(project ? designSources(store, project) : [])]
  if (sizeOf(files) > MAX_PACKET)
    throw new Error('Design reference packet exceeds 32 MiB; narrow the supplied references')
  const hashes: Record<string, string> = {}
  const write = (path: string, bytes: Buffer) => {
    put(root, path, bytes)
    hashes[path] = sha256(bytes)
  }
  for (const { path, bytes } of files) write(path, bytes)

  const notes = [...authority.notes, standing(authority, packet)]
  if (activeTheme && !project) {
    write(THEME, Buffer.from(activeTheme.css))
    notes.push(
      `The company’s theme is \`${THEME}\`: light values in \`:root\`, dark ones in \`[data-theme="dark"]\`, and its typography classes. Copy it into a stylesheet of the project that every screen imports, and take colours, type, spacing and radii from its names.`,
    )
  }
  const shown = project ? referenceScreens(project.screens, prompt, project.origin === 'code') : []
  for (const [index, screen] of shown.entries()) {
    const path = `references/images/existing-${index + 1}.png`
    write(path, await renderReference(root, screen, execute))
    notes.push(
      `Read \`${path}\`: it shows “${screen.name}” of the existing design. It may be a presentation canvas: reproduce its product components only, never the outer canvas or device frames. Further states are in the copied source.`,
    )
  }
  for (const [index, { name, dataBase64 }] of remote.entries()) {
    const path = `references/images/existing-${index + 1}.png`
    write(path, Buffer.from(dataBase64, 'base64'))
    notes.push(
      `Read \`${path}\`: it shows “${name}” of the workspace’s imported design. Reproduce its product components and visual language, never its outer canvas or device frames.`,
    )
  }

  const context: SourceContext = {
    tokens: designAuthority(packet, notes),
    references: referenceIndex(packet, notes),
    modelId,
    workspaceContext: packet.workspaceContext,
    fileHashes: hashes,
  }
  put(root, 'TOKENS.md', context.tokens)
  put(root, INDEX, context.references)
  writeSourceContext(store, projectId, context)
  writePrivateJson(receiptFile(store, projectId), {
    missionId: packet.missionId,
    packetHash: packet.packetHash,
    sourceOrigin: packet.sourceOrigin ?? null,
    sourcePaths: packet.sourcePaths,
    sourceFiles: sources.length,
    sourceBytes: sizeOf(sources),
    designProjectId: project?.id ?? null,
    designCheckpoint: project?.headCheckpoint ?? null,
    capturedAt: new Date().toISOString(),
  })
  return context
}

/** Where the look of the product comes from, or that nothing tells it. */
function standing({ project, remote }: VisualAuthority, packet: InitiativeContextPacket): string {
  if (project) return authorityNote(project)
  if (remote.length)
    return 'The imported design’s source is not on this device. Its theme tokens and the pictures below are its visual authority.'
  return packet.sourceOrigin === 'greenfield'
    ? 'No existing product reference is registered. The proposal rests on the brief and the company’s guidance; describe new visual decisions as proposals.'
    : 'No unambiguous imported design reference is registered. Styling rests on the supplied production source; say in the review that rendered evidence is missing.'
}
