import type { PublicSession } from '@shared/session.ts'
import { z } from 'zod'
import type { WorkspaceRow } from '../storage/storage-scope.ts'
import type { ApiFetch } from '../transport/api-fetch.ts'
import { type ClientRequestSettings, procedureRequest } from '../transport/client-request.ts'

const FRESH_MS = 30_000
const CATALOG = z.object({
  result: z.object({ data: z.array(z.object({ id: z.string(), slug: z.string() })) }),
})

export interface WorkspaceCatalog {
  /** Resolves when the account's workspaces are known to be current. */
  refreshCatalog(): Promise<void>
  markStale(): void
  /** Also forgets whose catalog it was. */
  forget(): void
}

export function createWorkspaceCatalog(deps: {
  request: ClientRequestSettings
  session(): PublicSession | null
  token(): string | null
  fetch: ApiFetch
  scope: { setAccount(accountId: string, rows: WorkspaceRow[]): void }
  now(): number
}): WorkspaceCatalog {
  let readAt = 0
  let account: string | null = null
  let reading: { reader: string; done: Promise<void> } | null = null
  // Counts the moments at which the catalog went stale, so that a read overtaken by one of them ends stale.
  let staleMarks = 0

  async function read(reader: string, token: string) {
    const marksAtStart = staleMarks
    const answer = await deps.fetch(
      procedureRequest(deps.request, { name: 'listWorkspaces', token, timeoutMs: 10_000 }),
    )
    if (!answer.ok) throw new Error('Could not verify workspace access.')
    const catalog = CATALOG.safeParse(await answer.json().catch(() => null))
    if (!catalog.success) throw new Error('Workspace identity is unavailable.')
    if (deps.session()?.user.id !== reader) throw new Error('The account changed.')
    deps.scope.setAccount(reader, catalog.data.result.data)
    account = reader
    readAt = staleMarks === marksAtStart ? deps.now() : 0
  }

  const markStale = () => {
    readAt = 0
    staleMarks++
  }

  async function refreshCatalog(): Promise<void> {
    const reader = deps.session()?.user.id
    const token = deps.token()
    if (!reader || !token) throw new Error('Sign in first.')
    if (account === reader && readAt > 0 && deps.now() - readAt < FRESH_MS) return
    // What a former account still waits for says nothing about this one.
    if (reading && reading.reader !== reader) {
      await reading.done.catch(() => {})
      return refreshCatalog()
    }
    reading ??= {
      reader,
      done: read(reader, token).finally(() => {
        reading = null
      }),
    }
    return reading.done
  }

  return {
    refreshCatalog,
    markStale,
    forget() {
      markStale()
      account = null
    },
  }
}
