import type { MissionSummary } from '@quorvane/api-server'

export interface WorkspaceIntake {
  started: boolean
  completed: boolean
  /** The intake conversation to return to. */
  discussionId: string | null
}

type IntakeRow = Pick<MissionSummary, 'id' | 'surface' | 'stage' | 'createdAt' | 'intakeCompletedAt'>

/** Read from the active workspace's whole board. */
export function workspaceIntake(rows: IntakeRow[] | null | undefined): WorkspaceIntake | null {
  if (!rows) return null
  const intakes = rows.filter(row => row.surface === 'company_setup')
  const [latest] = intakes
    .filter(row => row.stage !== 'Abandoned')
    .toSorted((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
  return {
    started: intakes.length > 0,
    completed: intakes.some(row => row.intakeCompletedAt),
    discussionId: latest?.id ?? null,
  }
}
