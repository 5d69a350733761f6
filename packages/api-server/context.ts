import type { Account } from './auth/sessions.ts'
import type { Executors } from './decisions/executor.ts'
import type { Means } from './means.ts'

/** What every procedure works with, the same for all requests. */
export interface Services extends Means {
  /** Who carries out what the founder approves. */
  executors: Executors
  /** Whether a mailbox is set up from which briefs go out. */
  mailsBriefs: boolean
  /** Whether the application of this machine may work for them where it has no window. */
  mayRunAgents(account: Account): boolean
}

export interface Context extends Services {
  account: Account | null
  /** The address by which the caller reached the server; media addresses begin with it. */
  origin: string
  client: { name: string | null; version: string | null }
}
