import type { Account } from './auth/sessions.ts'
import type { RunnerHub } from './runner/hub.ts'
import type { Store } from './store/store.ts'
import type { WebsiteReader } from './workspaces/company-website.ts'

/** What every procedure works with, the same for all requests. */
export interface Services {
  store: Store
  runners: RunnerHub
  readWebsite: WebsiteReader
  minimumClientVersion: string
  /** The address under which media are reached. */
  origin(): string
}

export interface Context extends Services {
  account: Account | null
  client: { name: string | null; version: string | null }
}
