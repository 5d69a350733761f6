// Where a company already counts what people do in its product.
import { z } from 'zod'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { Look } from './checks.ts'
import { type ConnectionRow, connectionRecord, connectionsOf, putConnection, secretOf } from './connection.ts'
import { noticeFor } from './notice.ts'
import { checkingOf, removalOf } from './only-connection.ts'
import { askPosthog, type PosthogAccess } from './posthog/ask-posthog.ts'
import type { PosthogConnection } from './records.ts'
import { webAddress } from './web-address.ts'

const KIND = 'posthog'

const configurationOf = (row: ConnectionRow) =>
  JSON.parse(row.configuration) as Pick<PosthogAccess, 'host' | 'projectId'>

const posthogRecord = (row: ConnectionRow): PosthogConnection =>
  connectionRecord(KIND, row, configurationOf(row))

export const posthogConnections = (store: Store, workspaceId: string) =>
  connectionsOf(store, workspaceId, KIND).map(posthogRecord)

/** The address that the company's own product sends to answers no questions. */
const hostOf = (text: string) =>
  webAddress(text, 'PostHog').origin.replace(/\/\/(us|eu)\.i\.posthog\.com$/, '//$1.posthog.com')

async function check({ store }: Means, access: PosthogAccess) {
  if (access.key.startsWith('phc_'))
    throw new Refusal(
      'BAD_REQUEST',
      'This is the project’s public key, which can’t read. Make a personal one.',
    )
  await askPosthog(access, 'select 1')
  return { at: store.now().toISOString(), error: null }
}

export const savePosthogConnection = inWorkspaceById
  .input(
    z.object({
      host: z.string().trim().max(300),
      projectId: z.int('Enter the project’s number.').positive('Enter the project’s number.'),
      key: z.string().trim().min(1).max(1000),
    }),
  )
  .mutation(async ({ ctx, input: { host: address, projectId, key } }): Promise<PosthogConnection> => {
    const configuration = { host: hostOf(address), projectId }
    return posthogRecord(
      putConnection(
        ctx,
        { workspace_id: ctx.workspace.id, kind: KIND, slug: KIND },
        {
          configuration,
          secret: key,
          revision: sha256(JSON.stringify(configuration)),
          check: await check(ctx, { ...configuration, key }),
        },
      ),
    )
  })

export const checkPosthog: Look = (services, row) => check(services, accessOf(services, row))

export const checkPosthogConnection = checkingOf(KIND, checkPosthog, posthogRecord)
export const removePosthogConnection = removalOf(KIND)

const accessOf = (services: Means, row: ConnectionRow): PosthogAccess => ({
  ...configurationOf(row),
  key: secretOf(services, row)!,
})

export function posthogAccess(services: Means, workspaceId: string): PosthogAccess {
  const [row] = connectionsOf(services.store, workspaceId, KIND)
  if (!row)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'PostHog is not connected. The founder can do so in the settings.',
    )
  return { ...accessOf(services, row), notice: noticeFor(services, row) }
}
