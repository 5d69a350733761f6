// Connections to the company's own systems, as the screens are told of them: never with a credential.

export interface Check {
  at: string
  /** Why it can't be used now, in words for the founder. */
  error: string | null
  /** It refuses the key: only the founder can give another one. */
  refused?: true | undefined
}

export interface PostgresConnection {
  id: string
  slug: string
  /** Only a ready one can hold a target query. */
  state: 'ready' | 'failed'
  configuration: { label: string; host: string; port: number; database: string; user: string }
  lastCheck: Check
}

export interface ToolServerCheck extends Check {
  /** What the server calls itself. */
  server: string | null
  /** What Quorvane can use of it. */
  capabilities: ('operations' | 'support' | 'metrics')[]
  /** The titles of the operations that it offers. */
  operations: string[]
  /** What is wrong with offers and answers, for whoever develops the server; with the one metric or conversation. */
  faults: { tool: string; fault: string; metric?: string; conversation?: string }[]
}

export interface CompanyMcpConnection {
  id: string
  status: 'Active' | 'Failed'
  url: string
  hasToken: boolean
  lastCheck: ToolServerCheck
}

/** The founder's own mailbox. */
export interface GmailConnection {
  provider: 'gmail'
  state: 'ready' | 'failed'
  connectionId: string
  metadata: { email: string; lastCheck: Check }
}

/** Where videos are generated. */
export interface FalConnection {
  provider: 'fal'
  state: 'ready' | 'failed'
  connectionId: string
  metadata: { lastCheck: Check }
}

/** Where a company counts what people do in its product. */
export interface PosthogConnection {
  provider: 'posthog'
  state: 'ready' | 'failed'
  connectionId: string
  metadata: { host: string; projectId: number; lastCheck: Check }
}

/** The service that publishes to the company's social accounts. */
export interface ZernioConnection {
  provider: 'zernio'
  state: 'ready' | 'failed'
  connectionId: string
  metadata: { lastCheck: Check }
}

export type ConnectedIntegration =
  LinearConnection | GmailConnection | ZernioConnection | FalConnection | PosthogConnection

export interface LinearConnection {
  provider: 'linear'
  state: 'ready' | 'failed'
  connectionId: string
  metadata: {
    /** The teams whose issues may be read. */
    resourceIds: string[]
    teams: { id: string; name: string }[]
    organization: string
    lastCheck: Check
  }
}
