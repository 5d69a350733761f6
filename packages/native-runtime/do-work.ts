// Does what the API server asks of this device, one piece of work at a time.
import path from 'node:path'
import type { RunnerWork, TurnRequest } from '@quorvane/api-server'
import { readMedia } from './api-client.ts'
import { listCommands } from './engines/commands.ts'
import { startTurn } from './engines/start-turn.ts'
import { renderCut, takeStills } from './film-work.ts'
import { privateFolderNotice } from './private-folders.ts'
import { probeEngines } from './probe.ts'
import { withDeepSeekAccount } from './provider.ts'
import { persist } from './retries.ts'
import type { AgentOptions, DesktopRunnerOptions } from './runtime.ts'
import { takeTurn } from './turns/take-turn.ts'
import { turnServer } from './turns/turn-server.ts'
import { findPlace } from './turns/working-folder.ts'
import type { Outcome, WorkContext } from './work-context.ts'

/** None when another device was faster or the founder changed their mind: then there is nothing to answer. */
export async function doWork(work: RunnerWork, context: WorkContext): Promise<Outcome | null> {
  const { options, client, signal } = context
  const { executionId } = work
  if (work.kind !== 'turn' && work.kind !== 'design' && work.kind !== 'cut')
    return answerQuestion(work, context)
  const claim = () => client.claimRunnerWork.mutate({ executionId, deviceId: options.deviceId })
  const claimed = await persist(claim, signal, () => null)
  if (!claimed) return null
  const { turn, cut } = claimed
  if (turn) return context.afterFormer(turn.sessionId, () => performTurn(executionId, turn, context))
  if (work.kind === 'cut' && cut) return renderCut(work, cut, context)
  if (work.kind !== 'design') throw new Error(`The server gave no ${work.kind}.`)
  for await (const event of options.studio(work, { executionId, signal })) {
    if (event.type === 'terminated') return event.outcome
  }
  return { kind: 'failed', message: 'The design ended without a result.' }
}

async function answerQuestion(
  work: Exclude<RunnerWork, { kind: 'turn' | 'design' | 'cut' }>,
  { options, access, signal }: WorkContext,
): Promise<Outcome> {
  switch (work.kind) {
    case 'operation': {
      const { operation, payload, workspaceId } = work
      return { kind: 'completed', result: await options.onOperation(operation, payload, { workspaceId }) }
    }
    case 'stills':
      return { kind: 'completed', result: await takeStills(work, options, access, signal) }
    case 'probes':
      return { kind: 'completed', result: await probeEngines(options.agents?.accountId) }
    case 'commands': {
      const agents = requireAgents(options)
      const { folder } = await placeOf(work.conversation, work.workspaceId, options, agents)
      const list = () => listCommands(work.engine, folder)
      return { kind: 'completed', result: await withDeepSeekAccount(agents.accountId, list) }
    }
  }
}

async function performTurn(
  executionId: string,
  request: TurnRequest,
  context: WorkContext,
): Promise<Outcome> {
  const { options, client, access, signal, silent } = context
  const agents = requireAgents(options)
  const start = agents.startTurn ?? startTurn
  const { privateFolders } = agents
  const turn = takeTurn({
    executionId,
    request,
    server: turnServer(client, executionId, mediaId => readMedia(access, mediaId, signal), silent),
    startTurn: (turn, host) =>
      withDeepSeekAccount(agents.accountId, () => start({ ...turn, privateFolders }, host)),
    place: placeOf(request, request.workspaceId, options, agents),
    signal,
  })
  context.onTurn(turn)
  return turn.settled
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
