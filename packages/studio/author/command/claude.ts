import { SCREEN_IMPORTER_PROMPT } from '../prompt/code-import.ts'
import type { HostTool } from '../runtime.ts'
import { MCP_TOKEN_ENV, type NativeCommand, type ResolvedRequest } from './request.ts'
import { SIMULATOR_TOOLS, simulatorServer } from './simulator.ts'

const FILE_TOOLS = ['Read', 'Glob', 'Grep', 'Edit', 'Write']
const CONFINEMENT =
  'Use only the workspace passed as your current directory. Read/Glob/Grep must stay in it. Edit and Write must stay in it.'

const SETTINGS = {
  disableAllHooks: true,
  autoMemoryEnabled: false,
  disableClaudeAiConnectors: true,
  permissions: {
    deny: ['Edit(.quorvane/**)', 'Write(.quorvane/**)', 'Edit(references/**)', 'Write(references/**)'],
  },
}

const SCREEN_IMPORTER_TOOLS = new Set([
  'list_repositories',
  'list_repository_files',
  'read_repository_file',
  'search_repository',
  'copy_repository_asset',
  'render_workspace',
])

export const HOST_TOOL_PREFIX = 'mcp__quorvane__'
const hostToolNames = (tools: readonly HostTool[]) => tools.map(({ name }) => HOST_TOOL_PREFIX + name)

const screenImporter = (tools: readonly HostTool[]) => ({
  description: 'Recreates one area of the product’s screens from its code into this workspace.',
  prompt: SCREEN_IMPORTER_PROMPT,
  tools: [...FILE_TOOLS, ...hostToolNames(tools.filter(({ name }) => SCREEN_IMPORTER_TOOLS.has(name)))],
  model: 'inherit',
})

/** Also drives the DeepSeek models, which the provider's environment leads it to. */
export function claudeCommand(request: ResolvedRequest, engine: 'claude' | 'deepseek'): NativeCommand {
  const { tools, fanOut, sessionId } = request
  const onMac = process.platform === 'darwin'
  const nativeTools = fanOut ? [...FILE_TOOLS, 'Agent'] : FILE_TOOLS
  const simulatorTools = onMac ? SIMULATOR_TOOLS.map(name => `mcp__simulator__${name}`) : []
  const mcpServers = {
    quorvane: {
      type: 'http',
      url: request.server.url,
      // The tool itself puts the variable's value here.
      headers: { Authorization: `Bearer \${${MCP_TOKEN_ENV}}` },
      alwaysLoad: true,
    },
    ...(onMac && { simulator: simulatorServer() }),
  }
  const args = [
    ['--print', '--verbose', '--output-format', 'stream-json'],
    ['--model', request.cliModel, '--effort', request.effort],
    ['--restricted', '--setting-sources', engine === 'claude' ? 'user' : ''],
    ['--settings', JSON.stringify(SETTINGS)],
    ['--strict-mcp-config', '--mcp-config', JSON.stringify({ mcpServers })],
    ['--tools', nativeTools.join()],
    fanOut ? ['--agents', JSON.stringify({ 'screen-importer': screenImporter(tools) })] : [],
    ['--allowedTools', [...nativeTools, ...hostToolNames(tools), ...simulatorTools].join()],
    ['--permission-mode', 'dontAsk', '--permission-prompts', 'none'],
    ['--disable-slash-commands', '--no-chrome', '--prompt-suggestions', 'false'],
    ['--append-system-prompt', `${CONFINEMENT}\n\n${request.guidance}`],
    sessionId ? ['--resume', sessionId] : [],
    ['--system-prompt-snapshot', sessionId ? 'off' : 'on'],
  ].flat()
  const env = {
    ...request.env,
    CLAUDE_CODE_AUTO_COMPACT_WINDOW: String(request.runtime.NATIVE_COMPACT_WINDOW_TOKENS),
    CLAUDE_CODE_DISABLE_CLAUDE_MDS: '1',
    CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1',
    CLAUDE_CODE_DISABLE_ORG_MEMORY: '1',
    ...(fanOut && { CLAUDE_CODE_DISABLE_BACKGROUND_TASKS: '1' }),
  }
  return { args, env, input: request.prompt }
}
