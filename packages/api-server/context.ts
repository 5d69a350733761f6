import type { Account } from './auth/sessions.ts'
import type { Executors } from './decisions/executor.ts'
import type { FalSettings } from './integrations/fal/ask-fal.ts'
import type { Runners } from './runner/runners.ts'
import type { Store } from './store/store.ts'
import type { WebsiteReader } from './workspaces/records.ts'

/** What every procedure works with, the same for all requests. */
export interface Services {
  store: Store
  runners: Runners
  /** Who carries out what the founder approves. */
  executors: Executors
  /** How long an approval waits for the answer from outside before it is answered itself. */
  dispatchWaitMs: number
  readWebsite: WebsiteReader
  /** Where Linear is read. */
  linearAddress: string
  /** Where Gmail takes messages, and where it is read. */
  gmail: { outbox: string; inbox: string }
  /** Where videos are generated. */
  fal: FalSettings
  /** Where the service behind the social accounts is reached. */
  zernioAddress: string
  /** What secrets are made from that no record should hold. */
  serverKey: string
  minimumClientVersion: string
}

export interface Context extends Services {
  account: Account | null
  /** The address by which the caller reached the server; media addresses begin with it. */
  origin: string
  client: { name: string | null; version: string | null }
}
