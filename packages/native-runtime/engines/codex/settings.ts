// What Codex may do in a turn. Its own two sandboxes let commands read the whole disk, so a turn gets one in which
// only the working folder, the system's programs and the founder's tools can be seen.
import os from 'node:os'
import path from 'node:path'
import { isBelow } from '../../is-below.ts'
import { readableFolders } from '../attachments.ts'
import { CODEX_CONTEXT_WINDOW_TOKENS, NATIVE_COMPACT_WINDOW_TOKENS } from '../context-windows.ts'
import { type PreparedTurn, serverName } from '../engine-run.ts'
import { foldersAbove } from './mount-points.ts'
import { canHideDisk, type FoundersConfig, PATTERN, sandboxFor } from './sandbox.ts'
import { toolFolders } from './tool-folders.ts'

export const PERMISSIONS = 'quorvane'

/** Ways for an agent around Quorvane: to other programs, accounts and machines. */
const CLOSED_FEATURES = [
  'apps',
  'plugins',
  'hooks',
  'memories',
  'browser_use',
  'computer_use',
  'in_app_browser',
]

function logsInWithSh() {
  try {
    return path.basename(os.userInfo().shell ?? '') === 'sh'
  } catch {
    // A user whom the system doesn't list, as in some containers.
    return false
  }
}

export async function codexSettings(turn: PreparedTurn, config: FoundersConfig) {
  const { url, token } = turn.toolServer
  const history = turn.history ? [turn.history] : []
  // It takes no pattern for what may be read.
  const shown = readableFolders(turn).filter(folder => !PATTERN.test(folder))
  const readable = [...(await toolFolders(turn)), ...shown, ...history]
  const sandbox = sandboxFor(config, { readable, closed: namedAsClosed(turn, config, readable) })
  const off = (names: string[]) => Object.fromEntries(names.map(name => [name, { enabled: false }]))
  return {
    ...Object.fromEntries(CLOSED_FEATURES.map(name => [`features.${name}`, false])),
    'features.default_mode_request_user_input': true,
    // Without a connection the founder hears of it, instead of waiting for ever.
    'features.unbounded_connection_retries': false,
    // Before a command Codex reads its copy of the login's settings, which the sandbox hides. Other shells go on
    // without it; `sh` gives up without a word.
    ...(logsInWithSh() && { allow_login_shell: false }),
    web_search: 'live',
    model_context_window: CODEX_CONTEXT_WINDOW_TOKENS,
    model_auto_compact_token_limit: turn.compactAt ?? NATIVE_COMPACT_WINDOW_TOKENS,
    default_permissions: PERMISSIONS,
    permissions: { [PERMISSIONS]: { filesystem: { ...sandbox.filesystem, ...ownFolders(turn) } } },
    ...sandbox.settings,
    mcp_servers: {
      ...off(Object.keys(config.mcp_servers ?? {})),
      [serverName]: {
        url,
        // Else a slow machine's first answer comes before the tools, and can't call them.
        required: true,
        startup_timeout_sec: 120,
        http_headers: { Authorization: `Bearer ${token}` },
        // A tool may wait for the founder.
        tool_timeout_sec: 86_400,
        tools: Object.fromEntries(turn.tools.map(({ name }) => [name, { approval_mode: 'approve' }])),
      },
    },
  }
}

/**
 * While any place is closed by its name, Codex lets no command out of the sandbox: one that the founder allowed has no
 * network, and one that its rules allow can't go out unasked. So without rules, where the founder may be asked, only those
 * are named that the sandbox would show.
 */
function namedAsClosed(
  { mayEdit, closed, folder }: PreparedTurn,
  { hasRules }: FoundersConfig,
  readable: string[],
) {
  if (!mayEdit || hasRules || !canHideDisk(process.platform)) return closed
  return closed.filter(place => [folder, ...readable].some(shown => isBelow(shown, place)))
}

/**
 * For the agent: Codex itself tells it to show pictures in its text and to link files, which no conversation here does.
 * Without leave to edit it is told of one folder to write in, the turn's temporary one.
 */
export const aboutFiles = ({ mayEdit }: PreparedTurn) =>
  `\n\nYour messages show the founder no pictures, also none that you generate, and of a link to a file only its words. Where they need the file, write out its whole path.${
    mayEdit
      ? ''
      : ' What your commands write or copy is gone once your turn ends: save text and tables for them as a document instead.'
  }`

/** For the agent: Codex itself tells it that it may read all files, and its commands call missing what they can't see. */
export const aboutSight = ({ mayEdit }: PreparedTurn) =>
  canHideDisk(process.platform)
    ? `\n\nYour commands see little of the disk besides your working folder. What looks missing elsewhere may well be there: ${
        mayEdit
          ? 'to read it, ask to run the command outside the sandbox.'
          : 'say that you can’t look into it from here, and ask the founder to attach what you need.'
      }`
    : ''

/** For the agent: what Codex itself tells it of approved commands doesn't hold while places are closed by their names. */
export const aboutRules = ({ mayEdit }: PreparedTurn, { hasRules }: FoundersConfig) =>
  mayEdit && hasRules && canHideDisk(process.platform)
    ? `\n\nThe founder has rules for commands in their own Codex: files that end with .rules, mostly in ~/.codex/rules. While these are there, a command with an approved prefix stays in the sandbox, also when you ask for more. Where it has to leave it, such as git to commit, write \`env\` before it: then the founder is asked. No command reaches the network, not even one that they allow. When the task needs it, tell them that it works once these files are moved elsewhere.`
    : ''

function ownFolders(turn: PreparedTurn) {
  const ownFolder = turn.mayEdit ? 'write' : 'read'
  const within = (place: string) => path.relative(turn.folder, place)
  const unnamable = turn.untouchable.map(within).find(place => PATTERN.test(place))
  if (unnamable)
    throw new Error(
      `it can’t keep the repository in “${path.dirname(unnamable)}” safe because of its name. Rename that folder, or let Claude Code work here`,
    )
  return {
    [turn.temporary]: 'write',
    ':project_roots': {
      '.': ownFolder,
      // Named for themselves, they can't be moved away with what lies in them.
      ...Object.fromEntries(foldersAbove(turn).map(folder => [within(folder), ownFolder])),
      ...Object.fromEntries(turn.untouchable.map(place => [within(place), 'read'])),
    },
  }
}
