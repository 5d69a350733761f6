// The commands that the founder's tool offers in a folder, besides Quorvane's own.
import type { SessionCommand } from '@quorvane/api-server'
import { claudeInstallation } from './claude/options.ts'
import { introduce, startAppServer } from './codex/app-server.ts'
import { listSkills } from './codex/input.ts'
import type { EngineName } from './engine.ts'
import type { PreparedTurn } from './engine-run.ts'
import { preparePlace } from './place.ts'

/** Of Claude Code's own, those that mean something in a room; the others set up the tool itself. */
const USEFUL = new Set([
  'code-review',
  'security-review',
  'simplify',
  'verify',
  'init',
  'context',
  'deep-research',
])

/** Offered by Quorvane itself. */
const OWN = new Set(['clear', 'compact', 'model', 'effort'])

export async function listCommands(engine: EngineName, folder: string): Promise<SessionCommand[]> {
  const place = await preparePlace({ engine, folder, tools: [] })
  try {
    const commands = await (engine === 'codex' ? codexCommands(place) : claudeCommands({ ...place, engine }))
    return commands.filter(({ name }) => !OWN.has(name))
  } finally {
    await place.clear()
  }
}

type Installed = Parameters<typeof claudeInstallation>[0] & Pick<PreparedTurn, 'processes'>

async function claudeCommands(installed: Installed): Promise<SessionCommand[]> {
  const { query } = await import('@anthropic-ai/claude-agent-sdk')
  const leave = new AbortController()
  const session = query({
    prompt: silence(leave.signal),
    options: {
      ...claudeInstallation(installed),
      spawnClaudeCodeProcess({ command, args, ...options }) {
        const child = installed.processes.start(command, args, options)
        child.stderr.resume()
        return child
      },
    },
  })
  try {
    const commands = await session.supportedCommands()
    return commands
      .filter(({ name, builtin }) => !builtin || USEFUL.has(name))
      .map(({ name, description, argumentHint }) => ({
        name,
        description,
        argumentHint: argumentHint || null,
        source: 'claude',
      }))
  } finally {
    leave.abort()
    session.close()
  }
}

/** Nothing is said, so the tool tells about itself and begins no turn. */
async function* silence(until: AbortSignal): AsyncGenerator<never> {
  await new Promise(resolve => until.addEventListener('abort', resolve))
}

async function codexCommands(place: Parameters<typeof startAppServer>[0]): Promise<SessionCommand[]> {
  const server = startAppServer(place, { hear() {}, answer: async () => ({}) })
  try {
    await introduce(server)
    const skills = await listSkills(server, place.folder)
    return skills.map(({ name, description }) => ({ name, description, argumentHint: null, source: 'codex' }))
  } finally {
    server.close()
  }
}
