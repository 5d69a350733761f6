// Whether an agent tool is installed, new enough and signed in. Asking a tool costs a few tenths of a second, so what
// it said is remembered for as long as it can be relied on.
import { execFile } from 'node:child_process'
import { constants } from 'node:fs'
import { access, realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import { INSTALL_CLAUDE_CODE, terminalOf } from '@quorvane/operating-contracts'
import { howToStart } from './command-scripts.ts'
import { sandboxRefusal } from './engines/codex/sandbox-refusal.ts'
import type { EngineName, FailureReason } from './engines/engine.ts'
import { type Environment, safeEnvironment } from './environment.ts'
import { RuntimeNotReady } from './not-ready.ts'
import { providerEnvironment, withDeepSeekAccount } from './provider.ts'
import type { RuntimeProbe } from './runtime.ts'

const run = promisify(execFile)

interface Tool {
  name: string
  label: string
  /** Older ones lack options that we start them with. */
  minimum: string
  /** Ends with 0 when the founder is signed in. */
  signInCheck: string[]
  signIn: string
  update: string
  /** In its place, where npm installed the tool. */
  updateByNpm?: string
}

const CLAUDE: Tool = {
  name: 'claude',
  label: 'Claude Code',
  minimum: '2.1.327',
  signInCheck: ['auth', 'status'],
  signIn: 'claude auth login',
  update: 'claude update',
  // The tool's own would name no install script to npm.
  updateByNpm: INSTALL_CLAUDE_CODE,
}
const CODEX: Tool = {
  name: 'codex',
  label: 'Codex',
  minimum: '0.145.0',
  signInCheck: ['login', 'status'],
  signIn: 'codex login',
  update: 'codex update',
}
export const TOOLS: Record<EngineName, Tool> = { claude: CLAUDE, codex: CODEX, deepseek: CLAUDE }

const ENDINGS = process.platform === 'win32' ? ['.exe', '.cmd', ''] : ['']

async function findOnPath(name: string, { PATH = '' }: Environment) {
  for (const folder of PATH.split(path.delimiter).filter(path.isAbsolute)) {
    for (const ending of ENDINGS) {
      const file = path.join(folder, name + ending)
      const runs = await access(file, constants.X_OK).then(
        async () => (await stat(file)).isFile(),
        () => false,
      )
      if (runs) return file
    }
  }
  return undefined
}

async function ask(file: string, args: string[], { ANTHROPIC_AUTH_TOKEN: _, ...env }: Environment) {
  // None of these questions takes the founder's key, and the commands of a running turn could read it there.
  const { program, first, shell } = howToStart(file)
  const options = { env, shell, timeout: 10_000, maxBuffer: 64 * 1024 }
  return (await run(program, [...first, ...args], options)).stdout
}

const versions = new Map<string, Promise<string | undefined>>()

/** A tool's version changes only with its file. */
async function versionOf(file: string, env: Environment) {
  const { mtimeMs, size, ino } = await stat(file)
  const identity = [file, mtimeMs, size, ino].join()
  const known = versions.get(identity)
  if (known) return known
  const asked = ask(file, ['--version'], env).then(text => /\d+\.\d+\S*/.exec(text)?.[0])
  versions.set(identity, asked)
  asked.catch(() => versions.delete(identity))
  return asked
}

const isFromNpm = async (file: string) =>
  (await realpath(howToStart(file).program).catch(() => '')).includes('node_modules')

const isOlder = (version: string, minimum: string) =>
  version.localeCompare(minimum, 'en', { numeric: true }) < 0

/** The installed tool and its version; fails when it can't serve. */
export async function installedTool(engine: EngineName, env: Environment) {
  const { name, label, minimum, update, updateByNpm } = TOOLS[engine]
  const file = await findOnPath(name, env)
  if (!file) {
    throw new RuntimeNotReady('missing', `Install ${label} on this device and sign in, then try again.`)
  }
  const version = await versionOf(file, env).catch(error => {
    const reason = error instanceof Error ? error.message.split('\n')[0] : 'no answer'
    throw new RuntimeNotReady('other', `${label} did not answer: ${reason}`)
  })
  if (version && isOlder(version, minimum)) {
    const command = updateByNpm && (await isFromNpm(file)) ? updateByNpm : update
    throw new RuntimeNotReady(
      'outdated',
      `${label} ${version} is too old for Quorvane. Run "${command}" in ${terminalOf(process.platform)}, then try again.`,
    )
  }
  const refusal = engine === 'codex' && (await sandboxRefusal(file, args => ask(file, args, env)))
  if (refusal) throw new RuntimeNotReady('other', refusal)
  return { file, version }
}

const SIGNED_IN_MS = 60_000
const signedIn = new Map<string, number>()

async function checkSignIn(engine: EngineName, file: string, env: Environment) {
  // The key in its environment is the sign-in.
  if (engine === 'deepseek') return
  if ((signedIn.get(file) ?? 0) > Date.now()) return
  const { label, signInCheck, signIn } = TOOLS[engine]
  await ask(file, signInCheck, env).catch(() => {
    throw new RuntimeNotReady('signed-out', signedOutMessage(label, signIn))
  })
  signedIn.set(file, Date.now() + SIGNED_IN_MS)
}

const signedOutMessage = (label: string, signIn: string) =>
  `Sign in to ${label} on this device: run "${signIn}" in ${terminalOf(process.platform)}, then try again.`

/** The executable that serves an engine (Claude Code's for DeepSeek); fails with a sentence for the founder. */
export async function assertNativeRuntimeReady(engine: EngineName, environment: Environment) {
  const { file } = await installedTool(engine, environment)
  await checkSignIn(engine, file, environment)
  return { cli: file }
}

const STATES: Partial<Record<FailureReason, RuntimeProbe['state']>> = {
  missing: 'missing',
  outdated: 'outdated',
  'signed-out': 'signed-out',
}

/** A tool that can't serve is a state, never a failure. DeepSeek is ready with its account's key. */
export async function probeNativeRuntime(engine: EngineName): Promise<RuntimeProbe> {
  let found: { path?: string; version?: string } = {}
  try {
    const environment = { ...safeEnvironment(), ...(await providerEnvironment(engine)) }
    const { file, version } = await installedTool(engine, environment)
    found = { path: file, ...(version && { version }) }
    await checkSignIn(engine, file, environment)
    return { engine, state: 'ready', ...found, detail: `${TOOLS[engine].label} is ready.` }
  } catch (error) {
    const state = (error instanceof RuntimeNotReady && STATES[error.reason]) || 'broken'
    // Also read by founders who have asked for nothing yet.
    if (state === 'missing') return { engine, state, detail: `${TOOLS[engine].label} is not installed yet.` }
    return { engine, state, ...found, detail: error instanceof Error ? error.message : 'No answer.' }
  }
}

/** What a device says of its engines when it connects. */
export async function probeEngines(accountId: string | null = null) {
  const probe = (engine: EngineName) => withDeepSeekAccount(accountId, () => probeNativeRuntime(engine))
  const [claude, codex, deepseek] = await Promise.all([probe('claude'), probe('codex'), probe('deepseek')])
  return { claude, codex, deepseek }
}
