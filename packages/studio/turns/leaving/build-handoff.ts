// What a Build starts from: one accepted checkpoint, whole and unchangeable, with its pictures.
import type { ReviewStatus } from '@shared/studio/project.ts'
import { isRecord } from '@shared/studio/record.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { canonicalJson } from '../../theme/revision.ts'
import {
  readAcceptedWorkspaceFiles,
  readAcceptedWorkspaceProjections,
  validateWorkspaceCheckpoint,
} from '../../workspace/checkpoints/reads.ts'
import type { BlobReference } from '../../workspace/checkpoints/record.ts'
import { sha256 } from '../../workspace/files/hashed.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { encodeHandoffScreenshots, type HandoffScreenshot } from './handoff-screenshots.ts'

/** PNG data addresses by screen id. */
export type Pictures = Readonly<Record<string, string>>

export interface PictureSets<T> {
  screenshots: T
  /** These are there for every screen or not at all. */
  screenshotsHiDpi?: T
  screenshotsDark?: T
  screenshotsDarkHiDpi?: T
}

/** The pictures of a project's last finished turn. */
export interface PreviewEvidence extends PictureSets<Pictures> {
  checkpoint: number
}

export interface BuildHandoff extends PictureSets<HandoffScreenshot[]> {
  projectId: string
  checkpoint: number
  checkpointReceipt: string
  reviewStatus: ReviewStatus
  reviewSummary: string
  screens: Pick<WorkspaceScreen, 'id' | 'name' | 'sourcePath' | 'width' | 'height' | 'viewport'>[]
  files: Record<string, BlobReference>
  projections: Record<string, BlobReference & { html: string }>
  /** JSON text of every file's path and its bytes in Base64. */
  sourceBundle: string
  checkpointContentHash: string
}

const MAX_SET_BYTES = 12 * 1024 * 1024
/** The narrow ones are for long pages full of photographs: a small picture is better than no design. */
const WIDTHS = [1280, 960, 640, 480, 320, 160]
const HIGH_DENSITY_WIDTHS = [2560, 1920, 1280]
const FURTHER_SETS = {
  screenshotsHiDpi: HIGH_DENSITY_WIDTHS,
  screenshotsDark: WIDTHS,
  screenshotsDarkHiDpi: HIGH_DENSITY_WIDTHS,
} as const

const bytesOf = (pictures: readonly HandoffScreenshot[]) =>
  pictures.reduce((sum, picture) => sum + picture.bytes, 0)

export async function prepareBuildHandoff(
  store: WorkspaceStore,
  projectId: string,
  n: number,
  evidence: PreviewEvidence | undefined,
): Promise<BuildHandoff> {
  const set = store.readSet(projectId)
  if (!set) throw new Error('Studio project not found')
  if (set.draft || set.headCheckpoint !== n)
    throw new Error('Only the current immutable Studio checkpoint can be handed to Build')
  const checkpoint = validateWorkspaceCheckpoint(store, projectId, n)
  if (evidence?.checkpoint !== n)
    throw new Error(
      'This checkpoint has no final rendered evidence. Generate the Initiative design again before handoff.',
    )
  const { files, projections, receipt, reviewStatus, setManifest } = checkpoint
  const documents = readAcceptedWorkspaceProjections(store, projectId)
  const sources = [...readAcceptedWorkspaceFiles(store, projectId)]
  const { screens } = setManifest
  const record: Omit<BuildHandoff, 'checkpointContentHash'> = {
    projectId,
    checkpoint: n,
    checkpointReceipt: receipt,
    reviewStatus,
    reviewSummary: reviewSummaryOf(receipt),
    screens: screens.map(({ id, name, sourcePath, width, height, viewport }) => ({
      id,
      name,
      sourcePath,
      width,
      height,
      // A long screen's size doesn't say which window it is laid out in.
      ...(viewport && viewport.height < height && { viewport }),
    })),
    files,
    projections: Object.fromEntries(
      Object.entries(projections).map(([id, blob]) => [id, { ...blob, html: documents.get(id)! }]),
    ),
    sourceBundle: canonicalJson(
      Object.fromEntries(sources.map(([path, bytes]) => [path, bytes.toString('base64')])),
    ),
    ...(await encodeEvidence(screens, evidence)),
  }
  return { ...record, checkpointContentHash: sha256(canonicalJson(record)) }
}

async function encodeEvidence(
  screens: readonly WorkspaceScreen[],
  evidence: PreviewEvidence,
): Promise<PictureSets<HandoffScreenshot[]>> {
  const screenshots = await encodeSet(screens, evidence.screenshots, WIDTHS)
  if (screenshots.length !== screens.length)
    throw new Error('Final Studio preview must provide a rendered image for every handoff screen.')
  if (bytesOf(screenshots) > MAX_SET_BYTES)
    throw new Error('Rendered design evidence exceeds the 12 MiB handoff budget')
  const sets: PictureSets<HandoffScreenshot[]> = { screenshots }
  for (const name of Object.keys(FURTHER_SETS) as (keyof typeof FURTHER_SETS)[]) {
    const pictures = await encodeSet(screens, evidence[name] ?? {}, FURTHER_SETS[name])
    if (pictures.length && pictures.length === screens.length && bytesOf(pictures) <= MAX_SET_BYTES)
      sets[name] = pictures
  }
  return sets
}

/** Where they are too heavy together, each gets an equal share. */
async function encodeSet(screens: readonly WorkspaceScreen[], sources: Pictures, widths: readonly number[]) {
  const pictures = await encodeHandoffScreenshots(screens, sources, widths)
  if (bytesOf(pictures) <= MAX_SET_BYTES) return pictures
  return encodeHandoffScreenshots(screens, sources, widths, MAX_SET_BYTES / screens.length)
}

function reviewSummaryOf(receipt: string): string {
  try {
    const { review } = JSON.parse(receipt)
    if (isRecord(review) && typeof review.summary === 'string') return review.summary
  } catch {
    // The receipt of another kind of checkpoint.
  }
  return 'Native Studio checkpoint captured for founder review.'
}
