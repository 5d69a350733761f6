import type { Store } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'

/** Initiatives that rest because a design came to nothing: their agent hears of it only once the founder goes on. */
export const failedDesigns = (store: Store, workspaceId: string): Trouble[] =>
  store
    .all<{ id: string; missionId: string; title: string; summary: string | null }>(
      `SELECT d.id, d.mission_id AS missionId, d.title, d.summary FROM design_jobs d
         JOIN conversations c ON c.id = d.mission_id AND c.stage NOT IN ('Resolved', 'Abandoned')
         JOIN conversation_events e ON e.conversation_id = c.id AND e.resource_type = 'design' AND e.resource_id = d.id
         JOIN messages m ON m.id = e.id AND m.heard = 0
       WHERE d.workspace_id = ? AND d.status = 'failed' GROUP BY d.id ORDER BY d.asked`,
      workspaceId,
    )
    .map(({ id, missionId, title, summary }) => ({
      id: `design-${id}`,
      title: `“${title}” could not be drawn`,
      detail: summary || 'The design ended without a result.',
      route: `/initiatives/${missionId}?review=design-${encodeURIComponent(id)}`,
      actionLabel: 'Open design',
    }))
