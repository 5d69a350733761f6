import type { AuthorSandbox, HostTool } from '../runtime.ts'
import { MCP_TOKEN_ENV, type NativeCommand, type ResolvedRequest } from './request.ts'
import { SIMULATOR_TOOLS, simulatorServer } from './simulator.ts'

const json = JSON.stringify
const table = (entries: Record<string, string>) =>
  `{${Object.entries(entries)
    .map(([key, value]) => `${key}=${value}`)
    .join(',')}}`
const approvals = (modes: [tool: string, mode: string][]) =>
  table(Object.fromEntries(modes.map(([tool, mode]) => [json(tool), table({ approval_mode: json(mode) })])))

/** Under policy "never", Codex runs a tool in mode "auto" only when it says that it changes nothing. */
const approvalMode = ({ readOnly }: HostTool) => (readOnly ? 'auto' : 'approve')

export const codexMcpConfig = (url: string, tools: readonly HostTool[]): string =>
  `mcp_servers.quorvane=${table({
    url: json(url),
    bearer_token_env_var: json(MCP_TOKEN_ENV),
    // Else a slow machine's whole run goes without tools that come a moment late.
    required: 'true',
    startup_timeout_sec: '120',
    tools: approvals(tools.map(tool => [tool.name, approvalMode(tool)])),
  })}`

function simulatorConfig(): string {
  const { command, args, env } = simulatorServer()
  return `mcp_servers.simulator=${table({
    command: json(command),
    args: json(args),
    env: table(Object.fromEntries(Object.entries(env).map(([name, value]) => [name, json(value)]))),
    enabled_tools: json(SIMULATOR_TOOLS),
    startup_timeout_sec: '120',
    tools: approvals(SIMULATOR_TOOLS.map(tool => [tool, 'approve'])),
  })}`
}

const PERMISSIONS = 'quorvane'

/** Codex's own sandboxes let commands read the whole disk, the founder's keys included. */
function permissionsConfig(places: AuthorSandbox['filesystem']): string {
  const filesystem = table({
    ...Object.fromEntries(Object.entries(places).map(([place, access]) => [json(place), json(access)])),
    [json(':project_roots')]: table({ '"."': json('write') }),
  })
  return `permissions=${table({ [PERMISSIONS]: table({ filesystem }) })}`
}

export function codexCommand(request: ResolvedRequest): NativeCommand {
  const { runtime, sessionId, prompt, guidance, env } = request
  const settings = Object.entries({
    forced_login_method: 'chatgpt',
    model_provider: 'openai',
    model_reasoning_effort: request.effort,
    model_auto_compact_token_limit: runtime.NATIVE_COMPACT_WINDOW_TOKENS,
    model_context_window: runtime.CODEX_CONTEXT_WINDOW_TOKENS,
    approval_policy: 'never',
    web_search: 'disabled',
    project_doc_max_bytes: 0,
    'features.hooks': false,
    'features.memories': false,
    'features.multi_agent': false,
    'features.skill_search': false,
    // The connectors of the founder's account.
    'features.apps': false,
    default_permissions: PERMISSIONS,
    ...request.sandbox?.settings,
  }).map(([key, value]) => `${key}=${json(value)}`)
  settings.push(permissionsConfig(request.sandbox?.filesystem ?? {}))
  settings.push(codexMcpConfig(request.server.url, request.tools))
  if (process.platform === 'darwin') settings.push(simulatorConfig())

  const shared = [
    ...['--ignore-user-config', '--skip-git-repo-check', '--json', '--model', request.cliModel],
    ...settings.flatMap(setting => ['-c', setting]),
    // Commands that the founder allowed Codex for good would run outside of the sandbox.
    '--ignore-rules',
  ]
  return sessionId
    ? { args: ['exec', 'resume', ...shared, sessionId, '-'], env, input: prompt }
    : {
        args: [...['exec', ...shared, '--color', 'never', '--cd', request.workspaceRoot, '-']],
        env,
        input: `${guidance}\n\n${prompt}`,
      }
}
