// A run as the founder follows it: what was asked, what was said, and what came of it.
import type { BuildAgent } from '../builds/records.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import type { RunRow } from '../turns/run.ts'
import type { AutomationRun, AutomationRunStatus, ListedRun } from './records.ts'

const statusOf = (status: RunStatus): AutomationRunStatus => (status === 'AwaitingInput' ? 'Waiting' : status)

const OBJECTIVE = `(SELECT m.content FROM messages m WHERE m.run_id = r.id AND m.role = 'User' ORDER BY m.rowid LIMIT 1)`

export const recentRunsOf = (store: Store, automationId: string): ListedRun[] =>
  store
    .all<RunRow & { objective: string | null }>(
      `SELECT r.*, ${OBJECTIVE} AS objective FROM runs r JOIN conversations c ON c.id = r.conversation_id
       WHERE c.subject_id = ? ORDER BY r.rowid DESC LIMIT 10`,
      automationId,
    )
    .map(listed)

const listed = (run: RunRow & { objective: string | null }): ListedRun => ({
  id: run.id,
  createdAt: run.created_at,
  status: statusOf(run.status),
  errorMessage: run.error,
  objective: run.objective,
})

interface Said {
  run_id: string | null
  role: 'User' | 'Agent'
  user_id: string | null
  content: string
  created_at: string
}

export function runsOf(store: Store, conversation: ConversationRow, hasDevice: boolean): AutomationRun[] {
  const runs = store.all<RunRow & { objective: string | null }>(
    `SELECT r.*, ${OBJECTIVE} AS objective FROM runs r WHERE r.conversation_id = ? ORDER BY r.rowid`,
    conversation.id,
  )
  const latest = runs.at(-1)?.id
  // Guidance that the agent has not read yet belongs to the turn that will read it.
  const said = store
    .all<Said>('SELECT * FROM messages WHERE conversation_id = ? ORDER BY rowid', conversation.id)
    .filter(message => message.role === 'Agent' || message.user_id)
  const written = store.all<{ run_id: string; id: string; title: string; earlier: string | null }>(
    `SELECT e.metadata ->> 'runId' AS run_id, a.id, a.title,
       nullif(e.metadata ->> '$.result.versionId', (SELECT id FROM artifact_versions
         WHERE artifact_id = a.id AND source = 'agent' ORDER BY rowid DESC LIMIT 1)) AS earlier
     FROM conversation_events e JOIN artifacts a ON a.id = e.resource_id
     WHERE e.conversation_id = ? AND e.resource_type = 'artifact' ORDER BY e.rowid`,
    conversation.id,
  )
  const artifactTitles = Object.fromEntries(written.map(({ id, title }) => [id, title]))
  const savedIn = (runId: string) => {
    const left = new Map(written.filter(one => one.run_id === runId).map(({ id, earlier }) => [id, earlier]))
    return { artifactIds: [...left.keys()], earlierVersions: Object.fromEntries(left) }
  }
  return runs.map(run => ({
    ...listed(run),
    finishedAt: run.finished_at,
    ...savedIn(run.id),
    artifactTitles,
    transcript: {
      messages: said
        .filter(message => (message.run_id ?? latest) === run.id)
        .map(({ role, content, created_at }) => ({
          role: role === 'User' ? 'user' : 'agent',
          text: content,
          at: created_at,
        })),
      activity: activityOf(run, conversation, hasDevice),
      evidenceIds: [],
    },
  }))
}

function activityOf({ status }: RunRow, { activity }: ConversationRow, hasDevice: boolean): string {
  switch (status) {
    case 'Queued':
      return hasDevice ? 'Waiting to begin' : 'Waiting for your device. Open the Quorvane desktop app there.'
    case 'AwaitingInput':
      return 'Waiting for your answer'
    case 'Running': {
      const lead = (JSON.parse(activity) as BuildAgent[]).find(agent => agent.role === 'lead')
      return lead?.lines.at(-1)?.text ?? 'At work'
    }
    case 'Completed':
      return 'Finished'
    case 'Failed':
      return 'Ended without a result'
    case 'Stopped':
      return 'Stopped'
  }
}
