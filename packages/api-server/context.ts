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
}

export interface Context extends Services {
  account: Account | null
  /** The address by which the caller reached the server; media addresses begin with it. */
  origin: string
  client: { name: string | null; version: string | null }
}
