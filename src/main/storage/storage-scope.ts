import path from 'node:path'
import { accountFolder, bringHome, type KeptFor } from './kept-for.ts'

export interface WorkspaceRow {
  id: string
  slug: string
}

const SIGNED_OUT = 'Sign in before accessing local company files.'
const UNAVAILABLE = 'This workspace is unavailable to the signed-in account.'

/** Ids become folder names, so nothing that could name another folder passes. */
function requireIdentity(id: string) {
  if (!/^[A-Za-z0-9_-]{1,128}$/.test(id)) throw new Error('Invalid local identity.')
}

/**
 * Maps the workspaces of the signed-in account to their folders and refuses every other. Ownership comes from
 * the main process's own session and the server's catalog, never from what a page says.
 */
export class DesktopStorageScope {
  readonly #root: string
  readonly #keptFor: KeptFor
  #account: string | null = null
  #workspaces = new Map<string, string>()

  constructor(root: string, keptFor: KeptFor) {
    this.#root = root
    this.#keptFor = keptFor
  }

  setAccount(accountId: string, rows: WorkspaceRow[]) {
    requireIdentity(accountId)
    for (const row of rows) requireIdentity(row.id)
    if (accountId !== this.#account) this.#bringHome(accountId)
    this.#account = accountId
    this.#workspaces = new Map(rows.map(row => [row.slug, row.id]))
  }

  /** What can't be moved now stays where it is, and is moved at a later start. */
  #bringHome(accountId: string) {
    try {
      bringHome(this.#root, this.#keptFor, accountId)
    } catch (cause) {
      console.warn('[desktop] Data that was kept for another port could not be moved:', cause)
    }
  }

  clear() {
    this.#account = null
    this.#workspaces.clear()
  }

  accountId(): string {
    if (!this.#account) throw new Error(SIGNED_OUT)
    return this.#account
  }

  accountRoot(): string {
    return accountFolder(this.#root, this.#keptFor.origin, this.accountId())
  }

  workspaceId(slug: string): string | undefined {
    return this.#workspaces.get(slug)
  }

  catalog(): WorkspaceRow[] {
    return [...this.#workspaces].map(([slug, id]) => ({ id, slug }))
  }

  rootForId(id: string): string {
    if (![...this.#workspaces.values()].includes(id)) throw new Error(UNAVAILABLE)
    return path.join(this.accountRoot(), 'workspaces', id)
  }

  requireWorkspaceId(slug: string): string {
    const id = this.workspaceId(slug)
    if (!id) throw new Error(UNAVAILABLE)
    return id
  }

  workspaceRoot(slug: string): string {
    this.accountId()
    return this.rootForId(this.requireWorkspaceId(slug))
  }
}
