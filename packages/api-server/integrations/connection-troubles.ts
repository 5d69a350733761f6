import type { Store } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'
import { type ConnectionRow, checkOf } from './connection.ts'

/** What founders call each, and what stands still without it. */
const WORDS: Record<ConnectionRow['kind'], { name: string; meanwhile: string }> = {
  'company-mcp': { name: 'Your tool server', meanwhile: 'Nothing is read from it or changed there.' },
  postgres: { name: 'Your database', meanwhile: 'No operation can look up its record.' },
  linear: { name: 'Linear', meanwhile: 'No issues can be copied.' },
  gmail: { name: 'Gmail', meanwhile: 'No letters come in or go out.' },
  zernio: {
    name: 'Zernio',
    meanwhile: 'Nothing is published, and no comments or messages come in.',
  },
  fal: { name: 'fal', meanwhile: 'No videos are made.' },
  posthog: { name: 'PostHog', meanwhile: 'Your agents can’t read it.' },
}
const LIST = new Intl.ListFormat('en')

/** Where only the founder can open the door again, each by its own key; and in one, whatever gives no answer for now. */
export function connectionTroubles(store: Store, workspaceId: string): Trouble[] {
  const failed = store
    .all<ConnectionRow>('SELECT * FROM connections WHERE workspace_id = ? ORDER BY rowid', workspaceId)
    .map(row => ({ id: row.id, kind: row.kind, ...WORDS[row.kind], ...checkOf(row) }))
    .filter(({ error }) => error)
  const away = failed.filter(({ refused }) => !refused)
  const [first] = away
  return [
    ...failed
      .filter(({ refused }) => refused)
      .map(one => ({
        id: `connection-${one.id}`,
        title: `${one.name} no longer lets Quorvane in`,
        detail: `${one.error} ${one.meanwhile}`,
        route: `/settings/integrations?open=${one.kind}`,
        actionLabel: 'Open connection',
      })),
    ...(first
      ? [
          {
            id: 'connections-away',
            title: `${LIST.format(new Set(away.map(({ name }) => name)))} can’t be used now`,
            // More than one at a time is rarely their own fault.
            detail:
              away.length > 1
                ? 'Is this computer online? All goes on by itself as soon as they answer.'
                : `${first.error} ${first.meanwhile} All goes on by itself as soon as it answers.`,
            route: `/settings/integrations${away.length > 1 ? '' : `?open=${first.kind}`}`,
            actionLabel: 'Open connections',
          },
        ]
      : []),
  ]
}
