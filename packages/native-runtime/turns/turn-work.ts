// The founder's agents on this device: their turns, and which commands their tools know.
import path from 'node:path'
import type { RunnerOffer, RunnerWork, TurnRequest } from '@quorvane/api-server'
import { readMedia } from '../api-client.ts'
import { listCommands } from '../engines/commands.ts'
import { startTurn } from '../engines/start-turn.ts'
import { privateFolderNotice } from '../private-folders.ts'
import { withDeepSeekAccount } from '../provider.ts'
import type { AgentOptions, DesktopRunnerOptions } from '../runtime.ts'
import type { Outcome, WorkContext } from '../work-context.ts'
import { takeTurn } from './take-turn.ts'
import { turnServer } from './turn-server.ts'
import { findPlace } from './working-folder.ts'

/** By conversation. It lasts until Quorvane quits, also where this device lost its line meanwhile. */
const allowed = new Map<string, Set<string>>()

function allowedIn(conversation: string) {
  const known = allowed.get(conversation) ?? new Set()
  allowed.set(conversation, known)
  return known
}

export const performTurn = (
  request: TurnRequest,
  { executionId }: RunnerOffer,
  context: WorkContext,
): Promise<Outcome> =>
  context.afterFormer(request.sessionId, async () => {
    const { options, client, access, signal, silent } = context
    const agents = requireAgents(options)
    const start = agents.startTurn ?? startTurn
    const { privateFolders } = agents
    const turn = takeTurn({
      executionId,
      request,
      server: turnServer(client, executionId, mediaId => readMedia(access, mediaId, signal), silent),
      startTurn: (turn, host) =>
        withDeepSeekAccount(agents.accountId, () =>
          start({ ...turn, privateFolders }, { ...host, allowed: allowedIn(request.sessionId) }),
        ),
      place: placeOf(request, request.workspaceId, options, agents),
      signal,
    })
    context.onTurn(turn)
    return turn.settled
  })

export async function commandsOf(
  { engine, conversation, workspaceId }: Extract<RunnerWork, { kind: 'commands' }>,
  { options }: WorkContext,
) {
  const agents = requireAgents(options)
  const { folder } = await placeOf(conversation, workspaceId, options, agents)
  return withDeepSeekAccount(agents.accountId, () => listCommands(engine, folder))
}

function requireAgents({ agents }: DesktopRunnerOptions): AgentOptions {
  if (!agents) throw new Error('This device does not run agents.')
  return agents
}

async function placeOf(
  conversation: Parameters<typeof findPlace>[0],
  workspaceId: string,
  { turnNotice }: DesktopRunnerOptions,
  { rootForWorkspace, privateFolders = [] }: AgentOptions,
) {
  const root = await rootForWorkspace(workspaceId)
  return findPlace(
    conversation,
    root,
    async workingDirectory =>
      (await privateFolderNotice(path.resolve(root, workingDirectory), privateFolders, root)) ??
      turnNotice({ workspaceId, request: { workingDirectory } }),
  )
}
