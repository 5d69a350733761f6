// The one door into the main process. Nothing else receives the platform's raw bridge, so a channel that is
// served at all is served behind these checks.
import type { BridgeEvent, BridgeHost } from '@quorvane/desktop-platform'
import type { ChannelAnswer, ChannelArgs, InvokeChannel, SendChannel } from '@shared/bridge.ts'
import type { ZodType } from 'zod'
import { isTrustedRenderer } from './trusted-sender.ts'

/** One reader for each argument, from whatever the page sent to what the handler takes. */
type Accepts<Args extends unknown[]> = { [Position in keyof Args]-?: ZodType<Args[Position]> }
type Handler<C extends InvokeChannel> = (
  ...args: ChannelArgs<C>
) => ChannelAnswer<C> | Promise<ChannelAnswer<C>>

export interface DesktopGate {
  configureIpcBoundary(developmentRenderer: string | null): void
  configureIpcAuthorization(authorize: () => Promise<void>, owner: () => string | null): void
  handleDesktopIpc<C extends InvokeChannel>(
    channel: C,
    accepts: Accepts<ChannelArgs<C>>,
    handler: Handler<C>,
  ): void
  /** One-way messages carry no account: the trusted sender is all they need. */
  onDesktopMessage<C extends SendChannel>(channel: C, listener: (value: unknown) => void): () => void
}

/**
 * Signing in needs no account. Updating needs one, but no workspace catalog: a server that refuses this
 * version refuses that read as well, and the update is the way out.
 */
function requirement(channel: InvokeChannel): 'nothing' | 'account' | 'workspaces' {
  if (channel.startsWith('auth:')) return 'nothing'
  return channel.startsWith('updates:') ? 'account' : 'workspaces'
}

export function createDesktopGate(bridge: BridgeHost): DesktopGate {
  let developmentRenderer: string | null = null
  let authorization: { authorize: () => Promise<void>; owner: () => string | null } | null = null

  const requireTrustedSender = (event: BridgeEvent) => {
    if (!isTrustedRenderer(event, developmentRenderer)) throw new Error('Untrusted desktop frame.')
  }

  async function admitted<T>(channel: InvokeChannel, run: () => T | Promise<T>): Promise<T> {
    const needs = requirement(channel)
    if (needs === 'nothing') return run()
    if (!authorization) throw new Error('Desktop authorization is unavailable.')
    const { authorize, owner } = authorization
    const account = owner()
    if (!account) throw new Error('Sign in first.')
    const requireSameAccount = () => {
      if (owner() !== account) throw new Error('The account changed.')
    }
    if (needs === 'workspaces') {
      await authorize()
      requireSameAccount()
    }
    const answer = await run()
    requireSameAccount()
    return answer
  }

  return {
    configureIpcBoundary(address) {
      developmentRenderer = address
    },
    configureIpcAuthorization(authorize, owner) {
      authorization = { authorize, owner }
    },
    handleDesktopIpc(channel, accepts, handler) {
      bridge.handle(channel, async (event, ...args) => {
        requireTrustedSender(event)
        return admitted(channel, () => handler(...readArguments(accepts, args)))
      })
    },
    onDesktopMessage(channel, listener) {
      return bridge.onMessage(channel, (event, value) => {
        requireTrustedSender(event)
        listener(value)
      })
    },
  }
}

function readArguments<Args extends unknown[]>(accepts: Accepts<Args>, args: unknown[]): Args {
  return accepts.map((reader, position) => {
    const read = reader.safeParse(args[position])
    if (!read.success) throw new Error('This request could not be read.')
    return read.data
  }) as Args
}
