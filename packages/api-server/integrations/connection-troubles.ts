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

/** Only the founder can open this door again. */
export function refusedTrouble(row: ConnectionRow): Trouble {
  const { name, meanwhile } = WORDS[row.kind]
  return {
    id: `connection-${row.id}`,
    title: `${name} no longer lets Quorvane in`,
    detail: `${checkOf(row).error} ${meanwhile}`,
    route: `/settings/integrations?open=${row.kind}`,
    actionLabel: 'Open connection',
  }
}

/** One for all of them: what several have in common is mostly the way to them. */
function awayTrouble(rows: ConnectionRow[]): Trouble[] {
  const [first] = rows
  if (!first) return []
  const names = LIST.format(new Set(rows.map(({ kind }) => WORDS[kind].name)))
  const [detail, place] =
    rows.length > 1
      ? ['Is this computer online? All goes on by itself as soon as they answer.', '']
      : [
          `${checkOf(first).error} ${WORDS[first.kind].meanwhile} All goes on by itself as soon as it answers.`,
          `?open=${first.kind}`,
        ]
  return [
    {
      id: 'connections-away',
      title: `${names} can’t be used now`,
      detail,
      route: `/settings/integrations${place}`,
      actionLabel: 'Open connections',
    },
  ]
}

export function connectionTroubles(store: Store, workspaceId: string): Trouble[] {
  const failed = store
    .all<ConnectionRow>('SELECT * FROM connections WHERE workspace_id = ? ORDER BY rowid', workspaceId)
    .filter(row => checkOf(row).error)
  const [refused, away] = [true, undefined].map(is => failed.filter(row => checkOf(row).refused === is))
  return [...refused!.map(refusedTrouble), ...awayTrouble(away!)]
}
