import { approvePlanAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { nameOf } from '../conversations/conversation.ts'
import { propose, supersede } from '../decisions/propose.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { contractOf, initiativeOf } from '../initiatives/own-record.ts'
import type { MissionRecord } from '../initiatives/records.ts'
import { notFound, Refusal } from '../refusal.ts'
import { sha256 } from '../store/canonical-json.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { planTrees } from './plan.ts'

const PROMISES = ['target', 'closeCondition'] as const
const short = z.string().trim().min(1)

export const proposePlan = agentTool({
  name: 'propose_plan',
  description:
    'Put the finished plan before the founder: its documents, and every task of this initiative as it stands now. Once approved, the tasks are locked. A task or document that changes before the founder decides needs a new proposal, which replaces this one.',
  input: z.object({
    target: short.describe('What the initiative is to achieve, in one sentence.'),
    closeCondition: short.describe('When it is over, so that anyone can check it.'),
    onlyReworded: z
      .array(z.enum(PROMISES))
      .optional()
      .describe(
        'Where a plan was approved before and these read otherwise now: which of them still promise the same. What is measured goes on for those alone.',
      ),
    plan: idOf('artifacts').describe('The artifactId of the plan document.'),
    subplans: z
      .array(
        z.object({
          artifactId: idOf('artifacts'),
          lane: short.describe('The line of work, such as “product”.'),
        }),
      )
      .default([]),
  }),
  run({ services, touch, conversation }, { target, closeCondition, onlyReworded, plan, subplans }) {
    const { store } = services
    const { id: missionId, workspace_id: workspaceId } = conversation
    // The brief is what the founder asked for; a plan answers it as it stood then.
    const briefStamp = sha256(conversation.objective).slice(0, 8)
    const common = { role: 'subplan' as const, parentArtifactId: plan, briefStamp }
    const place = { workspaceId, missionId }
    supersede(store, touch, place, approvePlanAction)
    const proposed = propose(services, touch, place, approvePlanAction, {
      initiativeTitle: nameOf(conversation),
      briefStamp,
      contract: {
        target,
        closeCondition,
        ...formerWords(contractOf(initiativeOf(store, missionId)), { target, closeCondition }, onlyReworded),
      },
      plans: [
        {
          ...documentAsRead(store, workspaceId, plan),
          ...common,
          role: 'canonical',
          parentArtifactId: null,
          lane: null,
        },
        ...subplans.map(({ artifactId, lane }) => ({
          ...documentAsRead(store, workspaceId, artifactId),
          ...common,
          lane,
        })),
      ],
      trees: planTrees(store, missionId),
    })
    store.run(`UPDATE conversations SET stage = 'Proposed' WHERE id = ?`, missionId)
    return { actionId: proposed.id }
  },
})

type Promised = Record<(typeof PROMISES)[number], string>

/** A measure that was set for a promise reports on it, however the plan words it by now. */
function formerWords(before: MissionRecord['contract'], now: Promised, onlyReworded?: (keyof Promised)[]) {
  if (!before) return {}
  const changed = PROMISES.filter(one => before[one] && before[one] !== now[one])
  if (changed.length && !onlyReworded)
    throw new Refusal(
      'BAD_REQUEST',
      `The approved plan promises otherwise: ${changed.map(one => `${one} “${before[one]}”`).join(', ')}. Say in onlyReworded which of them still mean the same; none is [].`,
    )
  const wordings = (one: keyof Promised) => {
    const former = before.formerly?.[one] ?? []
    if (!changed.includes(one)) return former
    return onlyReworded!.includes(one) ? [...former, before[one]!] : []
  }
  return { formerly: { target: wordings('target'), closeCondition: wordings('closeCondition') } }
}

interface PlanDocument {
  artifactId: string
  versionId: string
  title: string
  content: string
  contentHash: string
}

/** The version that stands now; later ones are not what was approved. */
function documentAsRead(store: Store, workspaceId: string, artifactId: string): PlanDocument {
  const document = store.get<PlanDocument>(
    `SELECT a.id AS artifactId, v.id AS versionId, a.title, v.content, v.content_hash AS contentHash
     FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id WHERE a.id = ? AND a.workspace_id = ?`,
    artifactId,
    workspaceId,
  )
  if (!document) throw notFound('document')
  return document
}
