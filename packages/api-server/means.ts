import type { FalSettings } from './integrations/fal/ask-fal.ts'
import type { Runners } from './runner/runners.ts'
import type { Store } from './store/store.ts'
import type { WebsiteReader } from './workspaces/records.ts'

/** What work is carried out with: the records, the devices and the ways outside. */
export interface Means {
  store: Store
  runners: Runners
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
