// The networks on which ads run, reached through the company's tool server.
import type { z } from 'zod'
import type { Services } from '../context.ts'
import { type ConnectionRow, connectionsOf } from '../integrations/connection.ts'
import { type AdTools, adToolsOf } from '../integrations/tool-server/ad-tools.ts'
import { answerOf } from '../integrations/tool-server/ask-once.ts'
import { addressOf, lastCheck } from '../integrations/tool-server/company-server.ts'
import { type ToolServer, withToolServer } from '../integrations/tool-server/connect.ts'
import { type SocialTools, socialToolsOf } from '../integrations/tool-server/social-tools.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'

/**
 * Looks only at the first connection of this kind, and goes by what its last check found, without
 * asking the server.
 */
export function adConnection(store: Store, workspaceId: string): ConnectionRow | undefined {
  const [connection] = connectionsOf(store, workspaceId, 'company-mcp')
  return connection && lastCheck(connection).capabilities.includes('ads') ? connection : undefined
}

/**
 * For callers that can't go on without ads: the same lookup, with a refusal in place of undefined.
 */
export function requireAdConnection(store: Store, workspaceId: string): ConnectionRow {
  const connection = adConnection(store, workspaceId)
  if (!connection)
    throw new Refusal('PRECONDITION_FAILED', 'No ad account is connected. Connect one in the settings.')
  return connection
}

export interface AdNetwork {
  server: ToolServer
  tools: AdTools
  /** How it takes images and names accounts, if it publishes posts too. */
  social: SocialTools | null
  /**
   * Asks one of the reading tools and gives back only what fits the schema.
   */
  read<Answer extends z.ZodType>(
    does: 'report' | 'options',
    given: Record<string, string>,
    schema: Answer,
  ): Promise<z.output<Answer>>
}

/**
 * Refuses before anything is opened if no connection offers ads; otherwise `work` runs within the
 * open connection and its result is passed on.
 */
export const withAdNetwork = <Result>(
  services: Services,
  workspaceId: string,
  work: (network: AdNetwork) => Promise<Result>,
): Promise<Result> =>
  withToolServer(addressOf(services, requireAdConnection(services.store, workspaceId)), async server => {
    // The last check may be older than the server's present tools, so they are listed again and
    // must still include those for ads. Social tools may be missing, which leaves `social` null.
    const listed = await server.tools()
    const tools = adToolsOf(listed)
    if (!tools) throw new Refusal('PRECONDITION_FAILED', 'The tool server no longer runs ads.')
    return work({
      server,
      tools,
      social: socialToolsOf(listed),
      async read(does, given, schema) {
        try {
          const answer = await server.call(tools[does], given, crypto.randomUUID())
          if (!answer.isError) return schema.parse(answerOf(answer))
        } catch {
          // Nothing of it is logged: a server can put the token that we sent into its answer.
        }
        // Three ways lead here: the call failed, the answer was marked as an error, or it did not
        // fit the schema. The refusal stands after the catch, which would otherwise swallow it.
        throw new Refusal('BAD_REQUEST', 'The tool server gave no answer about your ads that can be read.')
      },
    })
  })
