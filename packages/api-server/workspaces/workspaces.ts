import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { timezone } from '../account/account-settings.ts'
import { addBuiltInAgents } from '../automations/built-in-agents.ts'
import { deleteFiles } from '../media/uploads.ts'
import { handOnAccountCopies } from '../operating-documents/copies.ts'
import { Refusal } from '../refusal.ts'
import { addPipeline } from '../sales/sales-record.ts'
import { actionHash } from '../store/canonical-json.ts'
import { requestId } from '../store/once.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace, signedIn } from '../trpc.ts'
import type { WorkspaceRecord } from './records.ts'
import { findWorkspaceById, workspaceRecord, workspacesOf } from './workspace.ts'

export const listWorkspaces = signedIn.query(({ ctx }): WorkspaceRecord[] =>
  workspacesOf(ctx.store, ctx.account.id).map(row => workspaceRecord(row, ctx.origin)),
)

/** Every window lists all workspaces of its founder, whichever is open there. */
function touchAll(store: Store, touch: Touch, accountId: string) {
  for (const { id } of workspacesOf(store, accountId)) touch({ workspaceId: id, entity: 'workspace', id })
}

const PNG = 'data:image/png;base64,'

const logo = z
  .string()
  .max(2_000_000)
  .transform(address => Buffer.from(address.startsWith(PNG) ? address.slice(PNG.length) : '', 'base64'))
  .refine(bytes => bytes.subarray(1, 4).toString('latin1') === 'PNG', 'The logo must be a PNG image.')

export const createWorkspace = signedIn
  .input(
    z.object({
      name: z.string().trim().min(1, 'Name the workspace.').max(120),
      logo: logo.nullish(),
      timezone,
      requestId,
    }),
  )
  .mutation(({ ctx, input }): WorkspaceRecord => {
    const { store, account } = ctx
    const id = workspaceIdFor(account.id, input)
    store.write(touch => {
      if (store.get('SELECT 1 FROM workspaces WHERE id = ?', id)) return
      store.insert('workspaces', {
        id,
        owner_id: account.id,
        slug: freeSlug(store, account.id, input.name),
        name: input.name,
        logo: input.logo ?? null,
        created_at: store.now().toISOString(),
      })
      store.run('UPDATE accounts SET timezone = ifnull(timezone, ?) WHERE id = ?', input.timezone, account.id)
      addBuiltInAgents(store, id)
      addPipeline(store, id)
      touchAll(store, touch, account.id)
    })
    return workspaceRecord(findWorkspaceById(store, account.id, id), ctx.origin)
  })

/** Follows from the request: before there is a workspace, nothing can remember what was answered to it. */
function workspaceIdFor(
  accountId: string,
  { requestId, name, logo }: { requestId?: string; name: string; logo?: Buffer | null },
): string {
  if (!requestId) return randomUUID()
  const made = actionHash([accountId, requestId, name, logo?.toString('base64')])
  return made.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5')
}

function freeSlug(store: Store, accountId: string, name: string): string {
  const words = name
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .match(/[a-z0-9]+/g)
  const slug = words?.join('-').slice(0, 60).replace(/-$/, '') ?? 'workspace'
  const taken = new Set(workspacesOf(store, accountId).map(workspace => workspace.slug))
  for (let number = 1; ; number++) {
    const candidate = number === 1 ? slug : `${slug}-${number}`
    if (!taken.has(candidate)) return candidate
  }
}

export const deleteWorkspace = inWorkspace.mutation(async ({ ctx }): Promise<void> => {
  const { store, runners, account, workspace } = ctx
  const open = store.all<{ id: string }>(
    `SELECT id FROM runs WHERE workspace_id = ? AND finished_at IS NULL
     UNION ALL SELECT id FROM design_jobs WHERE workspace_id = ? AND status = 'running'
     UNION ALL SELECT id FROM creative_renders WHERE workspace_id = ? AND status = 'running'`,
    workspace.id,
    workspace.id,
    workspace.id,
  )
  store.write(touch => {
    handOnAccountCopies(store, { accountId: account.id, workspaceId: workspace.id })
    store.run('DELETE FROM workspaces WHERE id = ?', workspace.id)
    touch({ workspaceId: workspace.id, entity: 'workspace', id: workspace.id })
    touchAll(store, touch, account.id)
  })
  runners.cancel(
    account.id,
    open.map(work => work.id),
  )
  await deleteFiles(store, workspace.id)
})

/** Kept as it came, for design jobs on devices that don't hold the workspace's imports. */
export const putWorkspaceVisualLanguage = inWorkspace
  .input(z.object({ language: z.looseObject({ revision: z.string().min(1).max(200) }) }))
  .mutation(({ ctx: { store, workspace }, input: { language } }): void => {
    const known = store.get<{ revision: string }>(
      'SELECT revision FROM visual_languages WHERE workspace_id = ?',
      workspace.id,
    )
    if (known?.revision === language.revision) return
    const text = JSON.stringify(language)
    if (text.length > 100_000_000)
      throw new Refusal('PAYLOAD_TOO_LARGE', 'The theme and its fonts are too large to share.')
    store.write(() =>
      store.run(
        'REPLACE INTO visual_languages (workspace_id, revision, language, stored_at) VALUES (?, ?, ?, ?)',
        workspace.id,
        language.revision,
        text,
        store.now().toISOString(),
      ),
    )
  })
