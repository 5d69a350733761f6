// Freezes what an initiative's design is made against, once for a project, and brings it up to date with later turns.
import { isDeepStrictEqual } from 'node:util'
import type { ExecutePreview } from '../preview/preview.ts'
import type { ActiveTheme } from '../theme/metadata.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { readJson, writePrivateJson } from '../workspace/files/json.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { hashesInStep } from './frozen-files.ts'
import {
  type FrozenFile,
  frozenSources,
  type InitiativeContextPacket,
  parsePacket,
} from './initiative-packet.ts'
import { freezeProduct, planProduct } from './product-files.ts'
import { PRODUCT, put } from './reference-files.ts'
import {
  designAuthority,
  leftOutNote,
  referenceIndex,
  withoutFiles,
  workspaceContextIn,
} from './reference-texts.ts'
import { readNativeSourceContext, type SourceContext, writeSourceContext } from './source-context.ts'
import { THEME } from './theme-copy.ts'
import {
  authorityNote,
  designSources,
  findVisualAuthority,
  pictureOf,
  referenceScreens,
  type VisualAuthority,
  type VisualReference,
} from './visual-authority.ts'

/**
 * The product's source and the copy of an existing design share these 32 MiB. A plan holds the
 * product to 8 MiB, so at least 24 MiB are left for the design.
 */
const MAX_PACKET = 32 * 1024 ** 2
const INDEX = 'REFERENCE_INDEX.md'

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

/**
 * Names what an update reads or replaces. `freeze` stores further keys, such as `capturedAt`, and
 * `refresh` carries them along by spreading the stored receipt into the new one.
 */
interface Receipt {
  missionId: string
  packetHash: string
  sourcePaths: string[]
  sourceFiles: number
  sourceBytes: number
}

/**
 * Its presence tells a project that was frozen here from one that is new or was adopted.
 */
const receiptFile = (store: WorkspaceStore, projectId: string) =>
  store.contextPath(projectId, 'initiative-source.json')

/**
 * The packet and its sources are judged before anything is written, so a bad packet leaves the
 * project as it was. Without a receipt the project takes the context it already has or is frozen
 * for the first time; with one, just the differences are brought in.
 */
export async function prepareInitiativeContext(input: InitiativeContextInput): Promise<SourceContext> {
  const { store, projectId } = input
  const { workspaceSlug } = store.requireSet(projectId)
  if (!workspaceSlug) throw new Error('Initiative design project requires a workspace')
  const packet = parsePacket(input.packet)
  const sources = frozenSources(packet)
  const receipt = readJson(receiptFile(store, projectId)) as Receipt | undefined
  // The packet hash may differ from turn to turn, the mission may not: one project holds the
  // references of one initiative.
  if (receipt && receipt.missionId !== packet.missionId)
    throw new Error('This design project belongs to a different Initiative context')
  const context = readNativeSourceContext(store, projectId, {
    files: sources,
    ignoredPaths: packet.ignoredPaths,
  })
  // An adopted project brought its own authority along.
  if (!receipt) return context ?? freeze(input, workspaceSlug, packet, sources)
  // The receipt is the last thing a freeze writes, so a context must exist beside it. Freezing
  // anew here would replace what earlier designs were made against.
  if (!context) throw new Error('Frozen Initiative design context is unavailable')
  return refresh(input, packet, sources, context, receipt)
}

/** New and changed production files are added, the workspace's words follow the packet, all else stays as frozen. */
async function refresh(
  { store, projectId }: InitiativeContextInput,
  packet: InitiativeContextPacket,
  sources: readonly FrozenFile[],
  context: SourceContext,
  receipt: Receipt,
): Promise<SourceContext> {
  // Where the context records no hashes, each source counts as changed and is written.
  const plan = await planProduct(store, projectId, context.fileHashes ?? {}, sources)
  let references = withoutFiles(context.references, plan.removed)

  // A packet that brings new words but no new files skips this block, and the receipt keeps its
  // earlier packet hash.
  if (plan.written.length || plan.removed.length) {
    // Should the application end in between, no hash speaks of a file that is another by then.
    writeSourceContext(store, projectId, { ...context, fileHashes: plan.untouched })
    // The files change while the stored context names just the untouched ones. If `a.css` goes
    // from one text to another and the run ends here, the next plan finds no hash for it and
    // writes it again.
    freezeProduct(store, projectId, plan)
    // The lines have the form that `referenceIndex` uses, so that `withoutFiles` finds them once a
    // file is gone.
    const lines = [...plan.written.map(({ path }) => `- ${path}`), ...plan.notes]
    if (lines.length)
      references += `\n\n## Current production source revision ${packet.packetHash}\n${lines.join('\n')}\n`
    // The hashes also cover the copied design, the theme and the pictures, which the receipt does
    // not count. Cutting off `references/` gives the paths as the packet writes them:
    // `repositories/shop/a.css`.
    const paths = Object.keys(plan.hashes).filter(path => path.startsWith(PRODUCT))
    writePrivateJson(receiptFile(store, projectId), {
      ...receipt,
      packetHash: packet.packetHash,
      sourcePaths: paths.map(path => path.slice('references/'.length)).sort(),
      sourceFiles: paths.length,
      sourceBytes: plan.bytes,
    })
  }

  // A context that does not hold the words by themselves has them read back out of the index.
  const prior = context.workspaceContext ?? workspaceContextIn(references)
  // Between the index's own paragraphs: short words may stand in those as well.
  const place = (words: string) => `\n\n${words}\n\n`
  // The replacement is a function because `replace` would read signs such as `$&` in a plain
  // string as patterns, and a company's words may contain them.
  if (prior) references = references.replace(place(prior), () => place(packet.workspaceContext))
  const next = {
    ...context,
    references,
    workspaceContext: packet.workspaceContext,
    fileHashes: plan.hashes,
    ignoredPaths: packet.ignoredPaths ?? context.ignoredPaths ?? [],
  }
  // `context` is still the state from before this turn. Any change to the files therefore shows as
  // a difference here, and the interim record without their hashes gets replaced by the full one.
  if (!isDeepStrictEqual(next, context)) {
    put(store.workspacePath(projectId), INDEX, references)
    writeSourceContext(store, projectId, next)
  }
  return next
}

/**
 * The product comes first, since its size decides how much of an existing design fits. The notes
 * gather along the way and must be complete before the two texts are built from them.
 */
async function freeze(
  { store, projectId, activeTheme, prompt, modelId, execute, visualReferences = [] }: InitiativeContextInput,
  workspaceSlug: string,
  packet: InitiativeContextPacket,
  sources: readonly FrozenFile[],
): Promise<SourceContext> {
  const root = store.workspacePath(projectId)
  const authority = findVisualAuthority(store, workspaceSlug, activeTheme, visualReferences, prompt)
  const { project, remote } = authority
  // A project that was rebuilt from a hand-off has the source that was frozen for that.
  const brought = Object.entries(hashesInStep(store, projectId)).filter(([path]) => path.startsWith(PRODUCT))
  // `planProduct` carries over each hash that it does not touch, so it is given those of the
  // product alone; others would end up in the new context.
  const plan = await planProduct(store, projectId, Object.fromEntries(brought), sources)
  freezeProduct(store, projectId, plan)
  const { hashes } = plan
  // Adds to the plan's own `hashes` object, which becomes the context's `fileHashes`. A reference
  // written past this helper would have no hash on record.
  const write = (path: string, bytes: Buffer) => {
    put(root, path, bytes)
    hashes[path] = sha256(bytes)
  }

  const notes = [...plan.notes, ...authority.notes, standing(authority, packet)]
  if (project) {
    const { files, leftOut } = designSources(store, project, MAX_PACKET - plan.bytes)
    for (const { path, bytes } of files) write(path, bytes)
    notes.push(...leftOutNote('too large for the references or unreadable in the existing design', leftOut))
  }
  // A theme that was read from an import stands in its files already, until the founder changes it.
  if (activeTheme && !(project && activeTheme.metadata.source.kind === 'imported-design')) {
    // Without a local project the theme is written even if it was read from an import, because no
    // copied file holds it then.
    write(THEME, Buffer.from(activeTheme.css))
    notes.push(
      `The company’s theme is \`${THEME}\`: light values in \`:root\`, dark ones in \`[data-theme="dark"]\`, and its typography classes. Copy it into a stylesheet of the project that every screen imports, and take colours, type, spacing and radii from its names.${project ? ' Where the existing design has other values, the theme’s hold.' : ''}`,
    )
  }
  const shown = project ? referenceScreens(project.screens, prompt, project.origin === 'code') : []
  // Counts pictures, not screens: if the first of three screens gives none, the other two become
  // `existing-1.png` and `existing-2.png`.
  let pictures = 0
  for (const screen of shown) {
    // The screen is rendered in the project it belongs to, where its own imports resolve, not in
    // the copy under the references.
    const picture = await pictureOf(store.workspacePath(project!.id), screen, execute)
    if (!picture) {
      notes.push(`“${screen.name}” of the existing design gave no picture: read its source instead.`)
      continue
    }
    const path = `references/images/existing-${++pictures}.png`
    write(path, picture)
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

  // Both texts get the same notes. Later turns rewrite the index but leave `tokens` as it is here.
  const context: SourceContext = {
    tokens: designAuthority(packet, notes),
    references: referenceIndex(packet, notes),
    modelId,
    workspaceContext: packet.workspaceContext,
    fileHashes: hashes,
    ignoredPaths: packet.ignoredPaths ?? [],
  }
  put(root, 'TOKENS.md', context.tokens)
  put(root, INDEX, context.references)
  writeSourceContext(store, projectId, context)
  // Comes last, so that a run that ends earlier leaves no receipt behind and the next one does not
  // take it for finished.
  writePrivateJson(receiptFile(store, projectId), {
    missionId: packet.missionId,
    packetHash: packet.packetHash,
    sourceOrigin: packet.sourceOrigin ?? null,
    sourcePaths: packet.sourcePaths,
    sourceFiles: sources.length,
    sourceBytes: plan.bytes,
    designProjectId: project?.id ?? null,
    designCheckpoint: project?.headCheckpoint ?? null,
    capturedAt: new Date().toISOString(),
  })
  return context
}

/** Where the look of the product comes from, or that nothing tells it. */
function standing({ project, remote }: VisualAuthority, packet: InitiativeContextPacket): string {
  // A local project wins over remote pictures, and either wins over the packet's origin, which
  // matters just when there is no design to look at.
  if (project) return authorityNote(project)
  if (remote.length)
    return 'The imported design’s source is not on this device. Its theme tokens and the pictures below are its visual authority.'
  return packet.sourceOrigin === 'greenfield'
    ? 'No existing product reference is registered. The proposal rests on the brief and the company’s guidance; describe new visual decisions as proposals.'
    : 'No unambiguous imported design reference is registered. Styling rests on the supplied production source; say in the review that rendered evidence is missing.'
}
