import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { StudioAttachment } from '@shared/studio/generation.ts'
import type { ConversationAttachment, ConversationMessage, WorkspaceDraft } from '@shared/studio/project.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { redactedFailure } from '../../redaction/redact.ts'
import { entryAt, quietly } from '../files/durable.ts'
import { readJson, writeJsonAtomically } from '../files/json.ts'
import { whenProjectIsFree } from '../locks/project-slot.ts'
import { restoreContextWritable } from '../tree/context-lock.ts'
import { containedPath, symlinkSafeContainedPath } from './contained-path.ts'
import * as conversation from './conversation.ts'
import { type DamagedProject, isDamaged, listDamagedProjects } from './damaged-projects.ts'
import { SCREEN_ID, SET_ID, validateSetId, WORKSPACE_SLUG } from './identifiers.ts'
import {
  createProject,
  deleteProject,
  finishProject,
  settleInterruptedWork,
  withProjectLock,
} from './project-folders.ts'
import { assertWorkspaceSet, isWorkspaceSet, type SetManifest, type WorkspaceSet } from './records.ts'

/** Where a project's first contents come from. */
export type SetSource = Pick<WorkspaceSet, 'handoff' | 'origin'>

export interface ScreenPatch {
  name?: string
  x?: number
  y?: number
}

const now = () => new Date().toISOString()

/** One workspace's studio projects on disk; every answer is read afresh and is the caller's to change. */
export class WorkspaceStore {
  constructor(readonly root: string) {
    mkdirSync(join(root, 'sets'), { recursive: true })
    this.reclaimDeadTransactionLocks()
  }

  /** Also finishes or takes back commits, restores and deletions that a dead process left half-way. */
  reclaimDeadTransactionLocks(): void {
    settleInterruptedWork(this.root)
  }

  // Paths

  setPath(setId: string, ...segments: string[]): string {
    validateSetId(setId)
    return containedPath(join(this.root, 'sets', setId), segments)
  }

  workspacePath(setId: string, ...segments: string[]): string {
    return containedPath(this.setPath(setId, 'workspace'), segments)
  }

  contextPath(setId: string, ...segments: string[]): string {
    return containedPath(this.setPath(setId, 'context'), segments)
  }

  /** A path of the project that no link leads out of. */
  linkSafePath(setId: string, folder: string, ...segments: string[]): string {
    const project = this.setPath(setId)
    return symlinkSafeContainedPath(project, join(project, folder), segments)
  }

  checkpointPath(setId: string, ...segments: string[]): string {
    return this.linkSafePath(setId, 'checkpoints', ...segments)
  }

  projectionPath(setId: string, screenId: string, ...segments: string[]): string {
    if (!SCREEN_ID.test(screenId)) throw new Error('Invalid workspace screen id')
    return containedPath(this.setPath(setId, 'projections', screenId), segments)
  }

  designSystemPath(slug: string, ...segments: string[]): string {
    if (!WORKSPACE_SLUG.test(slug)) throw new Error('Invalid workspace slug')
    return symlinkSafeContainedPath(this.root, join(this.root, 'design-systems', slug), segments)
  }

  // Projects

  /** Oldest first; with a slug only that workspace's own. */
  listSets(workspaceSlug?: string): WorkspaceSet[] {
    return readdirSync(join(this.root, 'sets'), { withFileTypes: true })
      .filter(entry => entry.isDirectory() && SET_ID.test(entry.name))
      .map(entry => this.readSet(entry.name))
      .filter(set => set !== undefined)
      .filter(set => workspaceSlug === undefined || set.workspaceSlug === workspaceSlug)
      .sort((a, b) => (a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0))
  }

  /** Projects that can't be opened before one of their versions was restored. */
  listDamagedSets(): DamagedProject[] {
    return listDamagedProjects(this)
  }

  createSet(name: string, workspaceSlug?: string, source?: SetSource, isWhole = true): WorkspaceSet {
    const createdAt = now()
    const set: WorkspaceSet = {
      ...(workspaceSlug && { workspaceSlug }),
      ...source,
      activeShadowId: null,
      schemaVersion: 2,
      engine: 'tessaloom',
      id: `set-${randomUUID()}`,
      name,
      createdAt,
      updatedAt: createdAt,
      frameOrder: [],
      screens: [],
      headCheckpoint: null,
      reviewStatus: 'unreviewed',
      draft: null,
    }
    createProject(join(this.root, 'sets'), set, isWhole)
    return set
  }

  /** A project that comes with its first checkpoint: one that fails, or whose process dies before, goes again. */
  async createFilledSet<Result>(
    name: string,
    workspaceSlug: string,
    source: SetSource,
    fill: (setId: string) => Promise<Result>,
  ): Promise<Result> {
    const { id } = this.createSet(name, workspaceSlug, source, false)
    // It is listed by now, and nobody may design in it or delete it before it is whole.
    return whenProjectIsFree(this.workspacePath(id), async () => {
      try {
        const result = await fill(id)
        quietly(() => finishProject(this.setPath(id)))
        return result
      } catch (error) {
        quietly(() => this.deleteSet(id))
        throw error
      }
    })
  }

  readSet(setId: string): WorkspaceSet | undefined {
    const set = readJson(this.setPath(setId, 'set.json'))
    if (!isWorkspaceSet(set) || set.id !== setId) return undefined
    return set.activeShadowId === undefined ? { ...set, activeShadowId: null } : set
  }

  requireSet(setId: string): WorkspaceSet {
    const set = this.readSet(setId)
    if (!set) throw new Error('Workspace set not found')
    return set
  }

  writeSet(set: WorkspaceSet): void {
    this.withProjectManifestLock(set.id, () => this.writeSetUnlocked(set))
  }

  /** For a caller that holds the project's lock; a head that moved meanwhile refuses the write. */
  writeSetUnlocked(set: WorkspaceSet): void {
    if (this.requireSet(set.id).headCheckpoint !== set.headCheckpoint)
      throw new Error('Workspace checkpoint conflict')
    this.writeManifest(set)
  }

  compareAndSwapHeadCheckpoint(
    setId: string,
    expectedHead: number | null,
    nextHead: number | null,
    visibility?: SetManifest,
  ): void {
    this.withProjectManifestLock(setId, () =>
      this.compareAndSwapHeadCheckpointWhileLocked(setId, expectedHead, nextHead, visibility),
    )
  }

  compareAndSwapHeadCheckpointWhileLocked(
    setId: string,
    expectedHead: number | null,
    nextHead: number | null,
    visibility?: SetManifest,
  ): void {
    const set = this.requireSet(setId)
    if (set.headCheckpoint !== expectedHead) throw new Error('Workspace checkpoint conflict')
    this.writeManifest(withHead(set, nextHead, visibility))
  }

  private writeManifest(set: WorkspaceSet): void {
    assertWorkspaceSet(set)
    writeJsonAtomically(this.setPath(set.id, 'set.json'), set)
  }

  /** The action is synchronous; a held lock fails at once, also for the process that holds it. */
  withProjectManifestLock<T>(setId: string, action: () => T): T {
    const project = this.setPath(setId)
    if (!entryAt(project)) throw new Error('Workspace set not found')
    return withProjectLock(project, action)
  }

  withProjectManifestLocks<T>(setIds: readonly string[], action: () => T): T {
    return [...new Set(setIds)]
      .sort()
      .reduceRight<() => T>((inner, setId) => () => this.withProjectManifestLock(setId, inner), action)()
  }

  renameSet(setId: string, name: string): WorkspaceSet {
    return this.change(setId, { name })
  }

  patchScreenMetadata(setId: string, screenId: string, patch: ScreenPatch): WorkspaceScreen {
    const set = this.requireSet(setId)
    const screen = set.screens.find(screen => screen.id === screenId)
    if (!screen) throw new Error('Workspace screen not found')
    const name = patch.name?.trim()
    if (name === '') throw new Error('Workspace screen name is required')
    const positions = { x: patch.x ?? screen.x, y: patch.y ?? screen.y }
    if (!Number.isFinite(positions.x) || !Number.isFinite(positions.y))
      throw new Error('Workspace screen position must be finite')
    const updated: WorkspaceScreen = {
      ...screen,
      ...(name !== undefined && { name }),
      ...(patch.x !== undefined && { x: wholePixel(patch.x) }),
      ...(patch.y !== undefined && { y: wholePixel(patch.y) }),
    }
    this.writeSet({
      ...set,
      updatedAt: now(),
      screens: set.screens.map(other => (other === screen ? updated : other)),
      ...(name !== undefined && { givenNames: { ...set.givenNames, [screenId]: name } }),
    })
    return updated
  }

  deleteSet(setId: string): void {
    if (!isDamaged(this, setId)) this.requireSet(setId)
    restoreContextWritable(this.workspacePath(setId))
    deleteProject(this.setPath(setId))
  }

  // Drafts

  beginDraft(setId: string, instruction: string): WorkspaceSet {
    return this.change(setId, {
      draft: { status: 'editing', startedAt: now(), instruction, lastErrorStage: null },
    })
  }

  markDraftRecoverable(setId: string, stage: string): WorkspaceSet {
    return this.withProjectManifestLock(setId, () => this.markDraftRecoverableWhileLocked(setId, stage))
  }

  markDraftRecoverableWhileLocked(setId: string, stage: string): WorkspaceSet {
    const { draft } = this.requireSet(setId)
    if (!draft) throw new Error('Workspace draft not active')
    return this.changeUnlocked(setId, { draft: { ...draft, status: 'recoverable', lastErrorStage: stage } })
  }

  /** Undoes `beginDraft` for a turn that changed no source. */
  restoreDraft(setId: string, previous: WorkspaceDraft | null): WorkspaceSet {
    return this.change(setId, { draft: previous })
  }

  /** For turns that the application's end interrupted; answers the ids of the projects that it changed. */
  recoverInterruptedDrafts(): string[] {
    return this.listSets()
      .filter(set => set.draft?.status === 'editing')
      .flatMap(({ id }) => {
        try {
          restoreContextWritable(this.workspacePath(id))
          this.markDraftRecoverable(id, 'process_interrupted')
          return [id]
        } catch (error) {
          // A project that can't be written now doesn't keep the others closed; the next start tries again.
          console.warn(`[studio] The draft of ${id} could not be recovered: ${redactedFailure(error)}`)
          return []
        }
      })
  }

  writeContextReceipt(setId: string, receipt: unknown): void {
    this.requireSet(setId)
    writeJsonAtomically(this.contextPath(setId, 'receipt.json'), receipt)
  }

  private change(setId: string, change: Partial<WorkspaceSet>): WorkspaceSet {
    return this.withProjectManifestLock(setId, () => this.changeUnlocked(setId, change))
  }

  private changeUnlocked(setId: string, change: Partial<WorkspaceSet>): WorkspaceSet {
    const set = { ...this.requireSet(setId), ...change, updatedAt: now() }
    this.writeSetUnlocked(set)
    return set
  }

  // Conversation

  conversationPath(setId: string): string {
    return this.setPath(setId, 'conversation.json')
  }

  conversationImagePath(setId: string, hash: string): string {
    return conversation.conversationImagePath(this, setId, hash)
  }

  readConversation(setId: string): ConversationMessage[] {
    return conversation.readConversation(this, setId)
  }

  appendConversation(setId: string, message: ConversationMessage): ConversationMessage[] {
    return conversation.appendConversation(this, setId, message)
  }

  clearConversation(setId: string): void {
    conversation.clearConversation(this, setId)
  }

  saveConversationImages(setId: string, images: readonly StudioAttachment[]): ConversationAttachment[] {
    return conversation.saveConversationImages(this, setId, images)
  }

  /** Messages come without their images, of which a long conversation holds more than a window takes at once. */
  readConversationImage(setId: string, hash: string): string | undefined {
    return conversation.readConversationImage(this, setId, hash)
  }
}

/** The manifest with its head moved; a checkpoint's screens come with it and close the draft. */
export const withHead = (
  set: WorkspaceSet,
  headCheckpoint: number | null,
  visibility?: SetManifest,
): WorkspaceSet => ({
  ...set,
  updatedAt: now(),
  headCheckpoint,
  ...(visibility && { ...structuredClone(visibility), draft: null }),
})

/** Adding 0 turns a negative zero into the zero that is stored. */
const wholePixel = (position: number) => Math.round(position) + 0
