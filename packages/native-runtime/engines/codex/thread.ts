// Opens Codex's conversation and begins turns in it.
import type { AgentEnd, AgentMessage } from '../engine.ts'
import { type PreparedTurn, serverName } from '../engine-run.ts'
import { failed } from '../failure.ts'
import type { AppServer } from './app-server.ts'
import { commandInput, userInput } from './input.ts'
import { foundersConfig } from './sandbox.ts'
import { aboutFiles, aboutRules, aboutSight, codexSettings, PERMISSIONS } from './settings.ts'

interface Thread {
  thread: { id: string }
  model: string
  activePermissionProfile: { id: string } | null
}

export async function openThread(server: AppServer, turn: PreparedTurn): Promise<Thread | AgentEnd> {
  const settings = {
    cwd: turn.folder,
    model: turn.model,
    // Without leave to edit there is nothing to ask for: what the sandbox refuses stays refused.
    approvalPolicy: turn.mayEdit ? 'on-request' : 'never',
    // Founders may let Codex decide in their own talks with it; here they are asked themselves.
    approvalsReviewer: 'user',
    config: await codexSettings(turn, await foundersConfig(server, turn.folder)),
  }
  const opened = turn.resume
    ? await server
        .call<Thread>('thread/resume', { threadId: turn.resume, excludeTurns: true, ...settings })
        .catch(error => {
          if (/no rollout|not found/i.test(error.message)) return failed('codex', 'session-gone')
          throw error
        })
    : await server.call<Thread>('thread/start', settings)
  // A Codex that doesn't know the sandbox would run in a wider one.
  if (!('kind' in opened) && opened.activePermissionProfile?.id !== PERMISSIONS)
    return failed('codex', 'outdated')
  return opened
}

export async function begin(server: AppServer, turn: PreparedTurn, threadId: string, message: AgentMessage) {
  const { folder, effort, instructions } = turn
  if (message.isCommand && message.text.trim() === '/compact')
    return server.call('thread/compact/start', { threadId })
  const input = message.isCommand
    ? await commandInput(server, folder, message.text)
    : await userInput(message)
  const about = aboutFiles(turn) + aboutSight(turn) + aboutRules(turn, await foundersConfig(server, folder))
  return server.call('turn/start', {
    threadId,
    input,
    effort,
    summary: 'auto',
    // Replaces what an earlier turn was told; instructions of the thread itself would stay for ever.
    additionalContext: inParts(`${instructions}${about}`),
  })
}

/** Codex cuts the middle out of a text of more than 40,000 bytes; a character has up to four. */
const PARTS = /.{1,9900}(?:\n|$)|.{1,9900}/gsu

function inParts(instructions: string) {
  const parts = instructions.match(PARTS) ?? []
  // Codex sorts them by their names.
  const names = parts.map((_, at) => (at ? `${serverName}_${`${at + 1}`.padStart(3, '0')}` : serverName))
  // It replaces each by its name, and says nothing of those that an earlier turn had more.
  const all = `These instructions end with “${names.at(-1)}”. What was told under later names is over.\n\n`
  const named = parts.map((value, at) => [
    names[at],
    { kind: 'application', value: at ? value : all + value },
  ])
  return Object.fromEntries(named)
}
