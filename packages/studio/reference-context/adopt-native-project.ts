// Brings a project that a native design author made outside the studio into it, with its conversation and session.
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { MEDIA } from '@shared/studio/media.ts'
import { screenDevice } from '@shared/studio/screen.ts'
import { z } from 'zod'
import { checkpointDocumentsForScreens } from '../page-document/checkpoint-documents.ts'
import type { ExecutePreview } from '../preview/preview.ts'
import { previewWorkspace } from '../preview/preview-workspace.ts'
import { commitWorkspace } from '../workspace/checkpoints/commit.ts'
import { readJson, writePrivateJson } from '../workspace/files/json.ts'
import { discoverWorkspaceScreens } from '../workspace/screens/discover.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { writeSourceContext } from './source-context.ts'

const SESSIONS = '.quorvane/native-author'
const LEFT_OUT = new Set(['.git', 'node_modules', 'native-author'])
const ADOPTED =
  'This is the existing native author conversation, continued in Studio. Subscription usage is not billed as Quorvane API credits. Human design approval is still required before implementation.'

const session = z.looseObject({ modelId: z.string(), sessionId: z.string() })
const turnResult = z.looseObject({
  message: z.string().optional(),
  changedPaths: z.array(z.string()).optional(),
  nativeReview: z.unknown().optional(),
  packetHash: z.string().optional(),
})

export const isNativeSourceProject = (folder: string): boolean =>
  existsSync(join(folder, 'project/screens')) && existsSync(join(folder, 'project', SESSIONS))

export async function adoptNativeSourceProject(input: {
  store: WorkspaceStore
  sourceDir: string
  workspaceSlug: string
  name: string
  execute: ExecutePreview
}) {
  const { store, sourceDir } = input
  if (!isNativeSourceProject(sourceDir)) throw new Error('Native source project not found')
  const project = join(sourceDir, 'project')
  const [sessionFile, ...others] = readdirSync(join(project, SESSIONS)).filter(name =>
    /^session-.*\.json$/.test(name),
  )
  if (!sessionFile || others.length) throw new Error('Choose a native project with one author session')
  const { modelId, sessionId } = session.parse(readJson(join(project, SESSIONS, sessionFile)))
  const text = (name: string) => readFileSync(join(project, name), 'utf8')
  const source = { tokens: text('TOKENS.md'), references: text('REFERENCE_INDEX.md'), modelId }
  const brief = text('BRIEF.md')
  const turns = turnResults(sourceDir)
  const reviewed = turns.findLast(turn => turn.nativeReview !== undefined)

  return store.createFilledSet(input.name, input.workspaceSlug, {}, async id => {
    const workspaceRoot = store.workspacePath(id)
    cpSync(project, workspaceRoot, {
      recursive: true,
      // A link could lead anywhere, and what it leads to would be read as the project's own file.
      dereference: false,
      filter: from => !LEFT_OUT.has(basename(from)),
    })
    mkdirSync(store.setPath(id, 'native-author'), { mode: 0o700 })
    cpSync(join(project, SESSIONS, sessionFile), store.setPath(id, 'native-author', sessionFile))
    writeSourceContext(store, id, source)
    writePrivateJson(store.contextPath(id, 'native-import.json'), {
      sourceDir,
      importedAt: new Date().toISOString(),
      packetHash: reviewed?.packetHash,
      sessionId,
    })

    const screens = discoverWorkspaceScreens(workspaceRoot, MEDIA.mobile, [])
    if (!screens.length) throw new Error('Native project contains no screens')
    for (const screen of screens) {
      const device = screenDevice(screen)
      const { name, sourcePath, width, height } = screen
      const preview = await previewWorkspace(
        { workspaceRoot, sourcePath, viewport: { width, height }, vision: false, ...(device && { device }) },
        input.execute,
      )
      if (!preview.ok)
        throw new Error(
          `Could not render ${name}: ${JSON.stringify(preview.consoleErrors)} ${JSON.stringify(preview.assetErrors)}`,
        )
    }
    const documents = await checkpointDocumentsForScreens({ workspaceRoot, projectId: id, screens })
    const checkpoint = commitWorkspace(store, id, {
      instruction: 'Bring the existing Opus design into Studio',
      receipt: JSON.stringify({
        source: 'native-studio-project',
        modelId,
        packetHash: reviewed?.packetHash,
        review: reviewed?.nativeReview,
        humanApproved: false,
      }),
      reviewStatus: 'needs_review',
      screens,
      ...documents,
    })
    const answer =
      turns.findLast(turn => turn.changedPaths?.length)?.message || 'Native design source imported.'
    tellHistory(
      store,
      id,
      brief,
      answer,
      screens.map(screen => screen.id),
    )
    return { set: store.requireSet(id), screens, checkpoint, modelId }
  })
}

function turnResults(sourceDir: string) {
  const later = readdirSync(sourceDir)
    .filter(name => name.startsWith('continuation-'))
    .sort((a, b) => a.localeCompare(b))
  return ['initial', ...later].flatMap(name => {
    const read = turnResult.safeParse(readJson(join(sourceDir, name, 'result.json')))
    return read.success ? [read.data] : []
  })
}

function tellHistory(store: WorkspaceStore, id: string, brief: string, answer: string, pageIds: string[]) {
  const createdAt = new Date().toISOString()
  store.appendConversation(id, { id: crypto.randomUUID(), role: 'user', content: brief, createdAt })
  store.appendConversation(id, {
    id: crypto.randomUUID(),
    role: 'assistant',
    content: `${answer}\n\n${ADOPTED}`,
    createdAt,
    receipt: {
      reviewStatus: 'needs_review',
      changedFiles: [],
      pageIds,
      costCents: 0,
      latencyMs: 0,
      themeRevision: 'native-source',
    },
  })
}
