// A finding that concerns more than one customer becomes work on the product.
import { randomUUID } from 'node:crypto'
import type { WorkDocument } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { type ConversationRow, conversationById, isClosed } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import type { RunRow } from '../turns/run.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import { saveWork } from '../work/save-work.ts'
import { documentOf, findWorkRow, type WorkRow } from '../work/work-rows.ts'
import { bugBuildOf, bugBuildsOf, buildBug, PULL_REQUEST } from './bug-build.ts'
import { type CaseRow, nameOfCase } from './case.ts'
import { openWorkOf } from './open-work.ts'
import type { CaseFinding, TriageDigest } from './records.ts'

interface HandedOff {
  row: CaseRow
  /** The investigation. */
  conversation: ConversationRow
  run: RunRow
  work: {
    /** Null for another problem than those that are being worked on. */
    workItemId?: string | null | undefined
    title: string
    description: string
    acceptanceCriteria: string
    workingDirectory?: string | undefined
  }
  diagnosis: string | undefined
}

/** What the same run reported before: saved again, better, a report is about the same work. */
function reportedIn(run: RunRow, { triage }: CaseRow): CaseFinding | undefined {
  const told = triage ? (JSON.parse(triage) as TriageDigest) : null
  return told?.automationRunId === run.id ? told.groups?.[0] : undefined
}

/** Several runs may be open, come upon one problem, and know only of the work that was there when they began. */
function askAboutNewer(work: WorkRow[], run: RunRow): string | null {
  const newer = work.filter(one => one.created_at > run.created_at)
  if (!newer.length) return null
  const named = newer.map(one => `“${documentOf(one).title}” (${one.id})`).join(', ')
  return `Other cases meanwhile led to ${named}. Save the report again with the workItemId of the same problem, or null for another one.`
}

const MOST_EVIDENCE = 200

const evidenceOf = (store: Store, { id }: CaseRow) => ({
  kind: 'case' as const,
  label: nameOfCase(store, id),
  ref: id,
})

/** Another customer has the same problem: whoever reads the work sees all who wait for it. */
function joinWork(store: Store, touch: Touch, work: WorkRow, row: CaseRow): void {
  const evidence = [...documentOf(work).evidence.slice(1 - MOST_EVIDENCE), evidenceOf(store, row)]
  saveWork(store, touch, { workspaceId: work.workspace_id, id: work.id, fields: { evidence } })
}

/** How often its words were changed. Each case that joined was a change as well. */
const rewordingsOf = ({ revision, evidence }: WorkDocument) =>
  revision - evidence.filter(({ kind }) => kind === 'case').length

interface Reworded extends WorkDocument {
  /** How many of these were the support agent's own, of whichever case. */
  supportRewordings?: number
}

/** Words that somebody else changed since are theirs. */
const isAsWritten = (work: Reworded) => rewordingsOf(work) <= (work.supportRewordings ?? 0)

/** Its task holds what was suspected, and the founder may be reading it in a plan: the cause reaches its agent by itself. */
function tellPlanner(store: Store, touch: Touch, work: WorkRow, cause: string): void {
  const about = { kind: 'task' as const, id: work.id, name: documentOf(work).title }
  const news = { what: 'Bug verified', about, text: cause }
  tellAgent(store, touch, work.mission_id!, news, { goesOn: false, event: { type: 'case' } })
}

type Told = Pick<CaseFinding, 'productWorkItem' | 'productHandoffError' | 'bugBuild'>

export function handOff(services: Services, accountId: string, touch: Touch, found: HandedOff): Told {
  const { store } = services
  const { row, conversation, run } = found
  const { workItemId, workingDirectory, ...work } = found.work
  const isBug = found.diagnosis === 'verified_bug'
  // A second look at the same problem goes on with the work of the first, and with its Build.
  const { own, others } = openWorkOf(store, row)
  const before = reportedIn(run, row)
  const wanted = workItemId === undefined ? before?.productWorkItem?.id : workItemId
  const isWanted = (work: WorkRow) => work.id === wanted
  const joined = others.find(isWanted)
  if (joined) joinWork(store, touch, joined, row)
  const earlier = joined ? findWorkRow(store, row.workspace_id, joined.id) : own.find(isWanted)
  if (workItemId && !earlier)
    throw new Refusal(
      'BAD_REQUEST',
      'This is no open work that came of a case. Give null as workItemId for new work.',
    )
  const question = !earlier && !before?.productHandoffError && askAboutNewer(others, run)
  if (question) return { productHandoffError: question }
  const build = earlier && bugBuildOf(store, earlier)
  // An initiative that is under way plans the Builds of its tasks itself.
  const isPlanned = earlier?.mission_id && !isClosed(conversationById(store, earlier.mission_id))
  const document = earlier && documentOf(earlier)
  // What the founder has yet to approve is still put right, by the case that it came of.
  const isPending = build?.told.state === 'proposed' && document?.evidence[0]?.ref === row.id
  if (earlier && (!isBug || (build?.isOpen && !isPending) || isPlanned)) {
    if (isBug && isPlanned && before?.diagnosis !== 'verified_bug')
      tellPlanner(store, touch, earlier, work.description)
    return {
      productWorkItem: { id: earlier.id, title: documentOf(earlier).title },
      ...(build && { bugBuild: build.told }),
    }
  }
  // Where nobody said whether it is a bug that is being worked on, the founder is asked.
  const isNew = workItemId === null || !own.length
  // A Build that the founder rejected is asked for again, and never begins unasked.
  const isRejected = build?.told.state === 'failed'
  const allowance = isBug && !isRejected && (earlier || isNew) ? bugBuildsOf(store, conversation) : null
  const id = earlier?.id ?? randomUUID()
  try {
    if (!document || isAsWritten(document))
      saveWork(store, touch, {
        workspaceId: row.workspace_id,
        id,
        fields: {
          ...work,
          ...(allowance && { acceptanceCriteria: `${work.acceptanceCriteria}\n\n${PULL_REQUEST}` }),
          kind: isBug ? 'task' : 'opportunity',
          capability: isBug ? 'build' : 'product',
          priority: row.severity === 'high' || row.severity === 'urgent' ? 'high' : 'normal',
          ...(document
            ? { supportRewordings: rewordingsOf(document) + 1 }
            : { evidence: [evidenceOf(store, row)] }),
        },
      })
    // The founder's words stay, but it is a bug by now, whose Build needs no initiative.
    else if (isBug && document.kind === 'opportunity' && !document.missionId && !document.parentId)
      saveWork(store, touch, { workspaceId: row.workspace_id, id, fields: { kind: 'task' } })
  } catch (cause) {
    if (cause instanceof Refusal) return { productHandoffError: cause.message }
    throw cause
  }
  const item = findWorkRow(store, row.workspace_id, id)!
  return {
    productWorkItem: { id, title: documentOf(item).title },
    ...(isBug && {
      bugBuild: isPending
        ? build.told
        : buildBug(services, accountId, touch, { conversation, item, allowance, workingDirectory }),
    }),
  }
}
