import type { Store } from '../../store/store.ts'
import { latest, shortened } from '../../text.ts'

interface Reply {
  /** Of its turn. */
  id: string
  text: string
  at: string
}

/**
 * What an automation's run reported, and when. What it answered the founder afterwards stands behind that, not in its place,
 * each with its own time: “today” is another day in an answer of the next morning.
 */
export function reportOf(
  store: Store,
  conversationId: string,
  longest: number,
  clock: (at: string) => string,
): Reply | null {
  const [report, ...answers] = store.all<Reply>(
    `SELECT r.id, m.content AS text, m.updated_at AS at, max(m.rowid) FROM runs r
       JOIN messages m ON m.run_id = r.id AND m.role = 'Agent'
     WHERE r.conversation_id = ? AND r.status = 'Completed' GROUP BY r.id ORDER BY r.rowid`,
    conversationId,
  )
  if (!report) return null
  const later = latest(
    answers.map(({ text, at }) => `Afterwards, ${clock(at)}: ${text}`),
    text => shortened(text, longest),
    longest,
  )
  return { ...report, text: [shortened(report.text, longest), ...later].join('\n\n') }
}
