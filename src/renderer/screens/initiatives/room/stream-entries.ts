// What stands in a room's stream, in order: what was said and done, and in its midst, where the conversation first
// reported them, the plans, documents, designs, Builds and everything else that the initiative brought.
import type { InitiativeBuild, SetupItem } from '@quorvane/api-server'
import { isDiscussion } from '@quorvane/operating-contracts'
import type { GraphEvent } from '../../../data/graph-event.ts'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import type { MissionDetail } from '../../../data/initiative-room.model.ts'
import { latestDesignJobs } from './design-jobs.ts'

export type StreamEntry = { key: string } & (
  | { kind: 'row'; row: GraphEvent }
  | { kind: 'fold'; rows: GraphEvent[] }
  | { kind: 'drafts'; artifactIds: string[] }
  | { kind: 'document'; artifactId: string }
  | { kind: 'design'; job: InitiativeDesignJob; superseded: boolean; newestResult: boolean }
  | { kind: 'build'; build: InitiativeBuild }
  | { kind: 'setup'; item: SetupItem }
  | { kind: 'review' }
  | { kind: 'handoff'; messageId: string; content: string }
)

type Jobs = readonly InitiativeDesignJob[]

/** The design job that a row reports. */
export function designJobForEvent({ kind, title, href }: GraphEvent, jobs: Jobs) {
  if (kind === 'MSG' && title.startsWith('[Studio design completed'))
    return jobs.find(({ versionId }) => versionId && title.includes(versionId))
  if (kind === 'STATUS' && title.startsWith('Design ready for review'))
    return jobs.find(({ versionId }) => versionId && href?.endsWith(`?v=${versionId}`))
  return undefined
}

/** The agent's working trace: tool calls, status lines and host notes that nothing else stands at. */
export const isQuiet = (row: GraphEvent, jobs: Jobs) =>
  (row.kind === 'EVIDENCE' || row.kind === 'STATUS' || row.label === 'SYSTEM') &&
  !row.buildId &&
  !row.setupRef &&
  !row.reviewId &&
  !designJobForEvent(row, jobs)

/** Quiet rows that follow each other are one group; every other row stands alone. */
export function groupGraph(rows: readonly GraphEvent[], jobs: Jobs): GraphEvent[][] {
  const groups: GraphEvent[][] = []
  let wasQuiet = false
  for (const row of rows) {
    const quiet = isQuiet(row, jobs)
    if (quiet && wasQuiet) groups.at(-1)!.push(row)
    else groups.push([row])
    wasQuiet = quiet
  }
  return groups
}

/** It takes minutes, in which the conversation itself stands still. */
const isAtWork = ({ status }: InitiativeDesignJob) => status === 'queued' || status === 'running'

/** The plan or document that a row saved. */
function savedArtifact({ kind, tool, href }: GraphEvent): string | undefined {
  const isSave = kind === 'STATUS' || tool?.name.endsWith('save_initiative_plan_draft')
  return isSave ? /^\/artifacts\/([^?]+)/.exec(href ?? '')?.[1] : undefined
}

export function streamEntries(mission: MissionDetail, planAwaitsApproval: boolean): StreamEntry[] {
  const { graph, designJobs: jobs, builds, setup, closingReview, artifacts, isBeginningLeft } = mission
  const groups = groupGraph(graph, jobs)
  const ofKind = (kind: string) => artifacts.filter(one => one.kind === kind).map(({ id }) => id)
  const drafts = planAwaitsApproval ? [] : ofKind('DRAFT')
  const documents = ofKind('DOCUMENT')

  const saves = lastSaves(groups, new Set(drafts), new Set(documents))
  if (isBeginningLeft && !saves.drafts.size) saves.draftsAt = -1
  const reviewRow = graph.findLast(row => closingReview && row.reviewId === closingReview.artifactId)
  const lastReply =
    isDiscussion(mission.surface) && !mission.closed
      ? graph.findLast(row => row.label === 'OPERATOR')
      : undefined

  const current = new Set(latestDesignJobs(jobs))
  const newest = jobs.find(job => job.artifactId)
  const designEntry = (job: InitiativeDesignJob): StreamEntry => ({
    key: `design ${job.jobId}`,
    kind: 'design',
    job,
    superseded: !current.has(job),
    newestResult: job === newest,
  })
  const buildEntry = (build: InitiativeBuild): StreamEntry => ({
    key: `build ${build.id}`,
    kind: 'build',
    build,
  })
  const documentEntry = (artifactId: string): StreamEntry => ({
    key: `document ${artifactId}`,
    kind: 'document',
    artifactId,
  })

  const placed = new Set<object>()
  const isFirst = <Thing extends object>(thing: Thing | undefined): thing is Thing => {
    if (!thing || placed.has(thing)) return false
    placed.add(thing)
    return true
  }

  /** What stands in place of a row; null when an earlier row already brought it. */
  function entryOf(row: GraphEvent): StreamEntry | null {
    if (row === reviewRow) return { key: 'closing review', kind: 'review' }
    const item =
      row.setupRef && setup.find(one => one.id === row.setupRef?.id && one.kind === row.setupRef.kind)
    if (isFirst(item)) return { key: `setup ${item.id}`, kind: 'setup', item }
    const build = row.buildId ? builds.find(one => one.id === row.buildId) : undefined
    if (isFirst(build)) return buildEntry(build)
    const job = designJobForEvent(row, jobs)
    if (isFirst(job)) return designEntry(job)
    return job ? null : { key: row.id, kind: 'row', row }
  }

  const entries: StreamEntry[] = []
  groups.forEach((rows, index) => {
    const [first] = rows as [GraphEvent]
    const entry = rows.length > 1 ? { key: first.id, kind: 'fold' as const, rows } : entryOf(first)
    if (entry) entries.push(entry)
    if (first === lastReply)
      entries.push({ key: 'handoff', kind: 'handoff', messageId: first.id, content: first.title })
    if (index === saves.draftsAt)
      entries.push({
        key: 'drafts',
        kind: 'drafts',
        artifactIds: [...saves.drafts, ...drafts.filter(id => !saves.drafts.has(id))],
      })
    for (const [id, at] of saves.documents) if (at === index) entries.push(documentEntry(id))
  })

  // What stands further up would show here, and move away again.
  if (isBeginningLeft) return entries
  entries.push(
    ...documents.filter(id => !saves.documents.has(id)).map(documentEntry),
    ...jobs
      .filter(job => current.has(job) && (job.artifactId || isAtWork(job)) && !placed.has(job))
      .map(designEntry),
    ...builds.filter(build => !placed.has(build)).map(buildEntry),
  )
  if (closingReview && !reviewRow) entries.push({ key: 'closing review', kind: 'review' })
  return entries
}

/** After which group the drafts and each document stand: where they were saved last. */
function lastSaves(groups: GraphEvent[][], drafts: Set<string>, documents: Set<string>) {
  const saved = { drafts: new Set<string>(), documents: new Map<string, number>() }
  let draftsAt = drafts.size > 0 ? groups.length - 1 : -1
  groups.forEach((rows, index) => {
    for (const row of rows) {
      const id = savedArtifact(row)
      if (!id) continue
      if (documents.has(id)) saved.documents.set(id, index)
      if (drafts.has(id)) {
        saved.drafts.add(id)
        draftsAt = index
      }
    }
  })
  return { ...saved, draftsAt }
}
