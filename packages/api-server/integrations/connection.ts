// The records of connected systems, whatever stands behind them.
import { randomUUID } from 'node:crypto'
import type { Means } from '../means.ts'
import { settle } from '../notifications/notify.ts'
import { notFound, Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import type { Check } from './records.ts'
import { seal, unseal } from './secrets.ts'

export interface ConnectionRow {
  id: string
  workspace_id: string
  kind: 'company-mcp' | 'postgres' | 'linear' | 'gmail' | 'zernio' | 'fal' | 'posthog'
  slug: string
  configuration: string
  secret: string | null
  /** Changes when another system stands behind it. */
  revision: string
  last_check: string
  created_at: string
}

type Place = Pick<ConnectionRow, 'workspace_id' | 'kind' | 'slug'>

export const connectionsOf = (store: Store, workspaceId: string, kind: ConnectionRow['kind']) =>
  store.all<ConnectionRow>(
    'SELECT * FROM connections WHERE workspace_id = ? AND kind = ? ORDER BY rowid',
    workspaceId,
    kind,
  )

export const workspacesWith = (store: Store, ...kinds: ConnectionRow['kind'][]) =>
  store
    .all<{ id: string }>(
      'SELECT DISTINCT workspace_id AS id FROM connections WHERE kind IN (SELECT value FROM json_each(?))',
      JSON.stringify(kinds),
    )
    .map(({ id }) => id)

/** Without an id, the first one of its kind. */
export function findConnection(
  store: Store,
  workspaceId: string,
  kind: ConnectionRow['kind'],
  id?: string,
): ConnectionRow {
  const found = connectionsOf(store, workspaceId, kind).find(connection => !id || connection.id === id)
  if (!found) throw notFound('connection')
  return found
}

export const checkOf = (row: Pick<ConnectionRow, 'last_check'>) => JSON.parse(row.last_check) as Check

export const secretOf = ({ serverKey }: Means, { id, secret }: ConnectionRow) =>
  secret && unseal(serverKey, id, secret)

/** Of connections and operations; they are read together. */
export const announce = (touch: Touch, workspaceId: string) =>
  touch({ workspaceId, entity: 'workspace', id: workspaceId })

/** Whether nobody saved or removed it since it was read: answers of outside systems take their time. */
export const isUnchanged = (store: Store, { id, configuration, secret }: ConnectionRow) =>
  !!store.get(
    'SELECT 1 FROM connections WHERE id = ? AND configuration = ? AND secret IS ?',
    id,
    configuration,
    secret,
  )

/** A service that is connected again is what it was to all that point at it. */
const formerId = (store: Store, { workspace_id, slug }: Place) =>
  store.get<{ id: string }>(
    'SELECT id FROM former_connections WHERE workspace_id = ? AND slug = ?',
    workspace_id,
    slug,
  )?.id

/** Keeps what was checked, in the place of what stood under the same slug. `seen` is what parts of it came from. */
export function putConnection(
  { store, serverKey }: Means,
  place: Place,
  given: { configuration: object; secret: string | null; revision: string; check: Check },
  seen?: ConnectionRow | null,
): ConnectionRow {
  const read = () =>
    store.get<ConnectionRow>(
      'SELECT * FROM connections WHERE workspace_id = ? AND slug = ?',
      place.workspace_id,
      place.slug,
    )
  return store.write(touch => {
    if (seen && !isUnchanged(store, seen))
      throw new Refusal('CONFLICT', 'This connection changed meanwhile. Look at it again.')
    const id = read()?.id ?? formerId(store, place) ?? randomUUID()
    store.run(
      `INSERT INTO connections
         (id, workspace_id, kind, slug, configuration, secret, revision, last_check, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET configuration = excluded.configuration, secret = excluded.secret,
         revision = excluded.revision, last_check = excluded.last_check`,
      id,
      place.workspace_id,
      place.kind,
      place.slug,
      JSON.stringify(given.configuration),
      given.secret === null ? null : seal(serverKey, id, given.secret),
      given.revision,
      JSON.stringify(given.check),
      store.now().toISOString(),
    )
    settle(store, touch, place.workspace_id, id)
    announce(touch, place.workspace_id)
    return read()!
  })
}

export const removeConnection = ({ store }: Means, { id, workspace_id, slug }: ConnectionRow) =>
  store.write(touch => {
    store.run(
      'REPLACE INTO former_connections (workspace_id, slug, id) VALUES (?, ?, ?)',
      workspace_id,
      slug,
      id,
    )
    store.run('DELETE FROM connections WHERE id = ?', id)
    settle(store, touch, workspace_id, id)
    announce(touch, workspace_id)
  })

/** How it stands, in the one word or the other that screens ask for. */
export const statusOf = (row: ConnectionRow): 'Active' | 'Failed' =>
  checkOf(row).error ? 'Failed' : 'Active'
export const stateOf = (row: ConnectionRow): 'ready' | 'failed' => (checkOf(row).error ? 'failed' : 'ready')

/** A connection as the screens are told of it, with what its service adds. */
export const connectionRecord = <Provider extends string, More extends object>(
  provider: Provider,
  row: ConnectionRow,
  more: More,
) => ({
  provider,
  state: stateOf(row),
  connectionId: row.id,
  metadata: { ...more, lastCheck: checkOf(row) },
})
