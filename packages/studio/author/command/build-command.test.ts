import { afterEach, expect, test, vi } from 'vitest'
import type { HostTool } from '../runtime.ts'
import { buildCommand } from './build-command.ts'
import type { CommandRequest } from './request.ts'

const tool = (name: string, readOnly = true): HostTool => ({
  name,
  description: '',
  readOnly,
  inputSchema: {},
  invoke: async () => ({}),
})

const command = (request: Partial<CommandRequest> = {}) =>
  buildCommand({
    modelId: 'claude-code:claude-opus-5-5',
    workspaceRoot: '/tree',
    prompt: 'PROMPT',
    guidance: 'GUIDANCE',
    attended: true,
    fanOut: false,
    server: { url: 'http://127.0.0.1:1/mcp', token: 'SECRET' },
    sandbox: { settings: {}, filesystem: { ':minimal': 'read', '/usr/lib/codex': 'read' } },
    tools: [tool('render_workspace'), tool('delete_workspace', false), tool('search_repository')],
    runtime: {
      safeEnvironment: () => ({ PATH: '/bin' }),
      NATIVE_COMPACT_WINDOW_TOKENS: 100,
      CODEX_CONTEXT_WINDOW_TOKENS: 200,
    },
    ...request,
  })

function onPlatform(platform: string) {
  const real = process.platform
  Object.defineProperty(process, 'platform', { value: platform })
  return () => Object.defineProperty(process, 'platform', { value: real })
}
const restores: (() => void)[] = []
afterEach(() => {
  for (const restore of restores.splice(0)) restore()
  vi.unstubAllEnvs()
})

test('starts Codex in its sandbox, with approved tools', () => {
  const { args, env, input } = command({ modelId: 'codex:gpt-6.2-sol' })
  expect(args.slice(0, 7)).toEqual([
    ...['exec', '--ignore-user-config', '--skip-git-repo-check', '--json', '--model', 'gpt-6.2-sol', '-c'],
  ])
  expect(args).toEqual(
    expect.arrayContaining([
      'model_reasoning_effort="xhigh"',
      'model_auto_compact_token_limit=100',
      'model_context_window=200',
      'default_permissions="quorvane"',
      'permissions={quorvane={filesystem={":minimal"="read","/usr/lib/codex"="read",":project_roots"={"."="write"}}}}',
      'mcp_servers.quorvane={url="http://127.0.0.1:1/mcp",bearer_token_env_var="QUORVANE_NATIVE_PLANNER_MCP_TOKEN",required=true,startup_timeout_sec=120,tools={"render_workspace"={approval_mode="auto"},"delete_workspace"={approval_mode="approve"},"search_repository"={approval_mode="auto"}}}',
    ]),
  )
  expect(args.slice(-5)).toEqual(['--color', 'never', '--cd', '/tree', '-'])
  expect(input).toBe('GUIDANCE\n\nPROMPT')
  expect(env).toEqual({ PATH: '/bin', GIT_DIR: '/dev/null', QUORVANE_NATIVE_PLANNER_MCP_TOKEN: 'SECRET' })
  expect(args.join()).not.toContain('simulator')

  const resumed = command({ modelId: 'codex:gpt-6.2-sol', sessionId: 'S', tools: [] })
  expect(resumed.args.slice(0, 3)).toEqual(['exec', 'resume', '--ignore-user-config'])
  expect(resumed.args.slice(-2)).toEqual(['S', '-'])
  for (const started of [args, resumed.args]) expect(started).toContain('--ignore-rules')
  expect(resumed.args.join()).toContain(',tools={}}')
  expect(resumed.args.join()).not.toMatch(/--color|--cd/)
  expect(resumed.input).toBe('PROMPT')
})

const argument = (args: string[], option: string) => args[args.indexOf(option) + 1]!

test('starts Claude Code with its file tools and ours alone', () => {
  const { args, env, input } = command()
  expect(argument(args, '--tools')).toBe('Read,Glob,Grep,Edit,Write')
  expect(argument(args, '--allowedTools')).toBe(
    'Read,Glob,Grep,Edit,Write,mcp__quorvane__render_workspace,mcp__quorvane__delete_workspace,mcp__quorvane__search_repository',
  )
  expect(argument(args, '--append-system-prompt')).toMatch(/^Use only the workspace .*\n\nGUIDANCE$/)
  expect(args.slice(-2)).toEqual(['--system-prompt-snapshot', 'on'])
  expect(args.join()).not.toContain('SECRET')
  expect(env).toMatchObject({ CLAUDE_CODE_AUTO_COMPACT_WINDOW: '100', CLAUDE_CODE_DISABLE_CLAUDE_MDS: '1' })
  expect(input).toBe('PROMPT')
  expect(command({ sessionId: 'S' }).args.slice(-4)).toEqual([
    ...['--resume', 'S', '--system-prompt-snapshot', 'off'],
  ])
})

test('reaches DeepSeek through Claude Code, without the founder’s own settings', () => {
  const given = { reasoningEffort: 'high' }
  const claude = command(given).args
  const deepseek = command({ ...given, modelId: 'deepseek:deepseek-flash' }).args
  const differences = claude.flatMap((arg, index) =>
    arg === deepseek[index] ? [] : [[arg, deepseek[index]]],
  )
  expect(differences).toEqual([
    ['claude-opus-5-5', 'deepseek-flash'],
    ['user', ''],
  ])
})

test('gives a code import a helper that can only read, write and render', () => {
  const { args, env } = command({ fanOut: true })
  const { 'screen-importer': helper } = JSON.parse(argument(args, '--agents'))
  expect(helper.tools).toEqual([
    ...['Read', 'Glob', 'Grep', 'Edit', 'Write'],
    ...['mcp__quorvane__render_workspace', 'mcp__quorvane__search_repository'],
  ])
  expect(argument(args, '--tools')).toBe('Read,Glob,Grep,Edit,Write,Agent')
  expect(env).toMatchObject({ CLAUDE_CODE_DISABLE_BACKGROUND_TASKS: '1' })
})

test('adds the simulator on macOS', () => {
  restores.push(onPlatform('darwin'))
  vi.stubEnv('PATH', '/usr/bin')
  const codex = command({ modelId: 'codex:gpt-6.2-sol' }).args.find(arg =>
    arg.startsWith('mcp_servers.simulator'),
  )
  expect(codex).toMatch(
    /^mcp_servers\.simulator=\{command="npx",args=\["-y","mobilebuildmcp@2\.7\.1","mcp"\],env=\{PATH="\/opt\/homebrew\/bin:\/usr\/local\/bin:\/usr\/bin",/,
  )
  expect(codex).toContain('startup_timeout_sec=120,tools={"session_show_defaults"={approval_mode="approve"},')
  const { args } = command()
  expect(JSON.parse(argument(args, '--mcp-config')).mcpServers.simulator.command).toBe('npx')
  expect(argument(args, '--allowedTools')).toMatch(/,mcp__simulator__button$/)
})
