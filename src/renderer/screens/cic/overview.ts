// What the home screen makes of the board, the queue and the company's documents. The decision queue stands above
// it, so what can be decided there is not repeated here.
import type {
  ActionRecord,
  BuildSessionSummary,
  MissionSummary,
  QueueRow,
  Trouble,
} from '@quorvane/api-server'
import {
  isUnderWay,
  payloadOf,
  readAction,
  type Waiting,
  waitsForFounder,
} from '@quorvane/operating-contracts'
import { reviewWords } from '@shared/studio/review-words.ts'
import { type BoardMission, mapBoardMission } from '../../data/initiatives.model.ts'
import { workspaceIntake } from '../../data/workspace-setup.model.ts'

export interface AttentionItem extends Omit<Waiting, 'kind' | 'told' | 'onlyTold'> {
  kind: Waiting['kind'] | 'setup' | 'trouble' | 'cx'
}

export interface CicOverview {
  attention: AttentionItem[]
  inProgress: BoardMission[]
}

/** `company` is null until its documents are known. */
export function buildCicOverview(
  missions: readonly MissionSummary[],
  queue: readonly QueueRow[],
  company: { hasProfile: boolean } | null,
  builds: readonly BuildSessionSummary[] = [],
  troubles: readonly Trouble[] = [],
): CicOverview {
  return {
    attention: [
      ...setup(missions, company),
      ...troubles.map(lasting),
      ...support(queue),
      ...waitsForFounder(missions, queue, builds)
        .filter(({ onlyTold }) => !onlyTold)
        .map(({ told: _, ...item }) => ({ ...item, detail: reviewWords(item.detail) })),
    ],
    inProgress: missions
      .filter(row => isUnderWay(row) && row.latestRun?.status !== 'Failed')
      .map(mapBoardMission),
  }
}

function setup(
  missions: readonly MissionSummary[],
  company: { hasProfile: boolean } | null,
): AttentionItem[] {
  const intake = workspaceIntake([...missions])
  // Home opens only after the setup; what an agent asks later is no part of it, once the company is written down.
  if (intake?.completed || company?.hasProfile || !(intake?.started || company)) return []
  const words = intake?.discussionId
    ? {
        title: 'Finish setup',
        detail: 'Intake is reading what you connected and setting this workspace up.',
        href: '/setup',
        actionLabel: 'Open setup',
      }
    : {
        title: 'Start intake',
        detail: 'Connect your code and data, then intake reads them and writes your company’s context.',
        href: '/connect',
        actionLabel: 'Connect and start',
      }
  return [{ id: 'company-setup', kind: 'setup', tone: 'amb', ...words }]
}

function support(queue: readonly QueueRow[]): AttentionItem[] {
  const about = queue.filter((row): row is ActionRecord => row.kind === 'action' && row.caseId !== null)
  if (!about.length) return []
  return [
    {
      id: 'cx-reviews',
      kind: 'cx',
      title: `${about.length} customer support actions need review`,
      context: 'Customer operations',
      detail: 'Review each exact reply or repair in its customer case.',
      href: '/operations',
      actionLabel: 'Open support inbox',
      tone: 'amb',
      parts: about.map(({ id, type, payload, caseId, caseTitle }) => {
        const command = payloadOf(readAction(type, payload), 'act_on_case')?.toolInput.command
        return {
          id,
          title: caseTitle || 'Customer case',
          href: `/operations/cases/${caseId}?review=action-${id}`,
          actionLabel: command?.kind === 'send_reply' ? 'Review support reply' : 'Review support action',
        }
      }),
    },
  ]
}

const lasting = ({ route, ...trouble }: Trouble): AttentionItem => ({
  ...trouble,
  kind: 'trouble',
  href: route,
  tone: 'crit',
})
