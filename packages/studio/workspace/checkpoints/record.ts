/*
 * Defines what a recorded checkpoint looks like and decides whether an unknown value is one.
 * assertCheckpoint first runs the type guards, which answer true or false, and then
 * validateCheckpointPaths, which relies on the shapes they proved and throws on the first rule
 * that is broken. Blobs are not opened here: only the form of their hashes and their recorded
 * sizes are judged.
 */
import { posix } from 'node:path'
import type { ReviewStatus } from '@shared/studio/project.ts'
import { isRecord } from '@shared/studio/record.ts'
import { isPlainPath } from '../store/contained-path.ts'
import { SCREEN_ID, SHA256 } from '../store/identifiers.ts'
import { isCheckpointScreen, isReviewStatus, type SetManifest } from '../store/records.ts'

/** One accepted state of a project; never changed once published. */
export interface WorkspaceCheckpoint {
  n: number
  at: string
  instruction: string
  /** Written by the committer and never read here. */
  receipt: string
  /**
   * Stands a second time inside setManifest; a record in which the two differ is rejected.
   */
  reviewStatus: ReviewStatus
  setManifest: SetManifest
  /** By working-tree path. */
  files: BlobReferences
  /** By screen id. */
  projections: BlobReferences
  /** By page document key; absent without page documents. */
  pages?: BlobReferences
}

export interface BlobReference {
  sha256: string
  bytes: number
}
export type BlobReferences = Record<string, BlobReference>

const MIB = 1024 * 1024
export const MAX_FILE_BYTES = 10 * MIB
export const MAX_ASSET_BYTES = 32 * MIB
export const MAX_CHECKPOINT_BYTES = 1024 * MIB

const BINARY_ASSET =
  /^\.(?:png|jpe?g|gif|webp|avif|svg|ico|woff2?|ttf|otf|eot|mp3|mp4|wav|ogg|m4a|webm|mov)$/i

/**
 * Goes by the last extension in any case: `img/a.PNG` may have 32 MiB, `a.png.txt` only 10. A name
 * that is nothing but `.png` has no extension for extname, so it gets 10 too.
 */
export const byteLimit = (path: string): number =>
  BINARY_ASSET.test(posix.extname(path)) ? MAX_ASSET_BYTES : MAX_FILE_BYTES

/** The prefix `page:` belongs to empty named pages. */
export const PAGE_DOCUMENT_KEY = /^board:[a-z0-9_-]+(?::dark)?$/

/**
 * Both bounds are included. Number.isInteger turns away strings, NaN and infinities, so the
 * comparisons only ever see numbers.
 */
const isWholeNumber = (value: unknown, least: number, most: number): value is number =>
  Number.isInteger(value) && (value as number) >= least && (value as number) <= most

/**
 * Zero bytes are fine, as an empty file is recorded too. The limit is the larger one, because the
 * path that could narrow it isn't known here.
 */
export const isBlobReference = (value: unknown): value is BlobReference =>
  isRecord(value) &&
  typeof value.sha256 === 'string' &&
  SHA256.test(value.sha256) &&
  isWholeNumber(value.bytes, 0, MAX_ASSET_BYTES)

/**
 * Up to 10 MiB any key will do, so the extension is looked at for larger blobs only: 12 MiB pass
 * under `a.mp4` and fail under `a.ts`.
 */
const isBlobReferences = (value: unknown): value is BlobReferences =>
  isRecord(value) &&
  Object.entries(value).every(
    ([path, reference]) =>
      isBlobReference(reference) && (reference.bytes <= MAX_FILE_BYTES || reference.bytes <= byteLimit(path)),
  )

const isSetManifest = (value: unknown): value is SetManifest =>
  isRecord(value) &&
  Array.isArray(value.frameOrder) &&
  value.frameOrder.every(id => typeof id === 'string') &&
  Array.isArray(value.screens) &&
  value.screens.every(isCheckpointScreen) &&
  isReviewStatus(value.reviewStatus)

export const isWorkspaceCheckpoint = (value: unknown): value is WorkspaceCheckpoint =>
  isRecord(value) &&
  isWholeNumber(value.n, 1, Number.MAX_SAFE_INTEGER) &&
  typeof value.at === 'string' &&
  typeof value.instruction === 'string' &&
  typeof value.receipt === 'string' &&
  isReviewStatus(value.reviewStatus) &&
  isSetManifest(value.setManifest) &&
  value.setManifest.reviewStatus === value.reviewStatus &&
  isBlobReferences(value.files) &&
  isBlobReferences(value.projections) &&
  (value.pages === undefined || isBlobReferences(value.pages))

export function assertRelativePath(path: string, label: string): void {
  if (!isPlainPath(path)) throw new Error(`Invalid ${label} path`)
}

/**
 * A blob counts once for each reference: two paths that share 5 bytes add 10.
 */
export const sumBytes = (contents: Iterable<{ bytes: number }>): number => {
  let sum = 0
  for (const { bytes } of contents) sum += bytes
  return sum
}

/** Every blob that a checkpoint stands on. */
export const referencesOf = ({ files, projections, pages = {} }: WorkspaceCheckpoint): BlobReference[] =>
  [files, projections, pages].flatMap(references => Object.values(references))

const sameList = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((item, index) => item === b[index])

/** What the types of a checkpoint's fields can't say. */
export function validateCheckpointPaths(checkpoint: WorkspaceCheckpoint): void {
  for (const path of Object.keys(checkpoint.files)) assertRelativePath(path, 'checkpoint source')
  const { screens, frameOrder } = checkpoint.setManifest
  const ids = screens.map(screen => screen.id)
  // Ids must be unique and in the very order of frameOrder: screens a, b with the order b, a are
  // refused.
  if (!ids.every(id => SCREEN_ID.test(id)) || new Set(ids).size !== ids.length || !sameList(ids, frameOrder))
    throw new Error('Invalid workspace checkpoint screen manifest')
  // Each screen needs exactly one projection and none may be left over. Both sides are sorted,
  // since the order of keys carries no meaning.
  if (!sameList(Object.keys(checkpoint.projections).sort(), [...ids].sort()))
    throw new Error('Invalid workspace checkpoint projections')
  if (!Object.keys(checkpoint.pages ?? {}).every(key => PAGE_DOCUMENT_KEY.test(key)))
    throw new Error('Invalid workspace checkpoint page documents')
  if (sumBytes(referencesOf(checkpoint)) > MAX_CHECKPOINT_BYTES)
    throw new Error('Workspace checkpoint exceeds 1 GiB')
}

/** The checks of every reader, run by the writer too before it publishes. */
export function assertCheckpoint(value: unknown, fileName: string): asserts value is WorkspaceCheckpoint {
  // The file name counts too: parseInt reads `0012.json` as 12, so a record copied to another
  // number's file fails.
  if (!isWorkspaceCheckpoint(value) || value.n !== Number.parseInt(fileName, 10))
    throw new Error(`Invalid workspace checkpoint: ${fileName}`)
  validateCheckpointPaths(value)
}
