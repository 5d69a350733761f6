// What only an initiative has besides its conversation: what was agreed, and how it was closed.
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'
import type { MissionRecord } from './records.ts'

/** Those that began in Growth included. `c` is its conversation. */
export const IS_INITIATIVE = `c.kind IN ('initiative', 'growth')`

export const isInitiative = ({ kind }: { kind: string }) => kind === 'initiative' || kind === 'growth'

/** Whose tasks are worked on here. A Build that the founder began alone has none: its tasks stand alone as well. */
export const initiativeIdOf = (
  conversation: Pick<ConversationRow, 'id' | 'kind' | 'initiative_id'>,
): string | null => (isInitiative(conversation) ? conversation.id : conversation.initiative_id)

interface InitiativeRow {
  /** The founder approved exactly this, as JSON. */
  contract: string | null
  contract_approved_at: string | null
  non_goals: string
  closing_review: string | null
}

const UNWRITTEN: InitiativeRow = {
  contract: null,
  contract_approved_at: null,
  non_goals: '[]',
  closing_review: null,
}

export const initiativeOf = (store: Store, id: string): InitiativeRow =>
  store.get<InitiativeRow>('SELECT * FROM initiatives WHERE id = ?', id) ?? UNWRITTEN

/** What the founder agreed to, as an approved plan promised it. */
export const contractOf = ({ contract }: Pick<InitiativeRow, 'contract'>) =>
  contract ? (JSON.parse(contract) as NonNullable<MissionRecord['contract']>) : null

export function changeInitiative(
  store: Store,
  { id, workspace_id }: { id: string; workspace_id: string },
  changed: Partial<InitiativeRow>,
) {
  store.run('INSERT OR IGNORE INTO initiatives (id, workspace_id) VALUES (?, ?)', id, workspace_id)
  for (const [column, value] of Object.entries(changed))
    store.run(`UPDATE initiatives SET ${column} = ? WHERE id = ?`, value, id)
}
