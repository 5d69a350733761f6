// How Claude Code is started for a turn: what it may do without asking is decided here.
import type { Options } from '@anthropic-ai/claude-agent-sdk'
import { readableFolders } from '../attachments.ts'
import { NATIVE_COMPACT_WINDOW_TOKENS } from '../context-windows.ts'
import { type PreparedTurn, serverName } from '../engine-run.ts'
import { below, within } from './places.ts'

/** Without these there is no way to change a file or to run a command, for helpers of the agent neither. */
const READING = ['Read', 'Glob', 'Grep', 'WebFetch', 'WebSearch', 'AskUserQuestion', 'Task']
const EDITING = [...READING, 'Bash', 'Edit', 'Write', 'NotebookEdit', 'Skill']

/** A folder's own settings could start programs and allow anything, so they stay unread; its notes are plain text. */
const PROJECT_NOTES =
  'If the working folder holds CLAUDE.md or AGENTS.md, read it before you work there: it tells how the project is built.'

/** Else research stands still at every page that it opens. */
const WEB_PAGES =
  'WebFetch waits for the founder’s permission at each page but those of the company’s own website, and holds everything up until then; WebSearch doesn’t. Use it only where the work is nothing without that page, such as one that the founder names: otherwise finish, and say what you left out.'

function pagesOf(website: string | null | undefined): string[] {
  const address = website && (/^https?:\/\//i.test(website) ? website : `https://${website}`)
  if (!address || !URL.canParse(address)) return []
  const name = new URL(address).hostname.replace(/^www\./, '')
  return [name, `www.${name}`].map(host => `WebFetch(domain:${host})`)
}

type Installed = Pick<PreparedTurn, 'engine' | 'folder' | 'cli' | 'environment'>

/** The tool as the founder set it up, without what the working folder would add to it. */
export const claudeInstallation = ({ engine, folder, cli, environment }: Installed) =>
  ({
    cwd: folder,
    pathToClaudeCodeExecutable: cli,
    env: environment,
    // A key in the founder's own settings would win over the one for DeepSeek.
    settingSources: engine === 'deepseek' ? [] : ['user'],
    strictMcpConfig: true,
  }) satisfies Options

export function claudeOptions(turn: PreparedTurn): Options {
  const { url, token } = turn.toolServer
  return {
    ...claudeInstallation(turn),
    env: {
      ...turn.environment,
      CLAUDE_CODE_AUTO_COMPACT_WINDOW: `${turn.compactAt ?? NATIVE_COMPACT_WINDOW_TOKENS}`,
      CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1',
      // A turn ends with the agent's last word.
      CLAUDE_CODE_DISABLE_BACKGROUND_TASKS: '1',
      // Half a minute; then the founder hears that there is no connection.
      CLAUDE_CODE_MAX_RETRIES: '6',
    },
    model: turn.model,
    effort: (turn.effort ?? undefined) as Options['effort'],
    resume: turn.resume ?? undefined,
    systemPrompt: {
      type: 'preset',
      preset: 'claude_code',
      append: [turn.instructions, WEB_PAGES, PROJECT_NOTES].join('\n\n'),
      // The instructions of this turn count, also in a conversation that began with others.
      snapshot: false,
    },
    tools: turn.mayEdit ? EDITING : READING,
    permissionMode: turn.mayEdit ? 'acceptEdits' : 'default',
    settings: {
      autoMemoryEnabled: false,
      disableClaudeAiConnectors: true,
      permissions: {
        allow: [
          'WebSearch',
          ...pagesOf(turn.website),
          ...turn.tools.map(({ name }) => `mcp__${serverName}__${name}`),
          ...readableFolders(turn).map(folder => within('Read', folder)),
        ],
        deny: turn.closed.flatMap(place => below('Read', place)),
        ask: [
          ...turn.untouchable.flatMap(place => below('Edit', place)),
          ...(turn.asksForCommands ? ['Bash'] : []),
        ],
      },
    },
    settingsDelivery: 'initialize',
    mcpServers: {
      [serverName]: { type: 'http', url, headers: { Authorization: `Bearer ${token}` }, alwaysLoad: true },
    },
    includePartialMessages: true,
    // Tells when it reads what was said while it worked.
    extraArgs: { 'replay-user-messages': null },
    forwardSubagentText: true,
    promptSuggestions: false,
  }
}
