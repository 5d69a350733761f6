// A place in which both agent tools are installed, signed in and talk to a scripted model. Whatever finds the tools on
// `searchPath` uses them as a founder's: single functions as well as the whole application.
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { AGENT_TOOLS } from './agent-tools.ts'
import { type ScriptedModel, startScriptedModel } from './scripted-model.ts'

export interface TestAgents {
  model: ScriptedModel
  /** A fresh working folder. */
  folder: string
  /** What the tools see as the founder's home. */
  home: string
  /** A value for PATH. */
  searchPath: string
  close(): Promise<void>
}

const quoted = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`

/** The tools themselves, pointed at the model; what a caller sets for another provider stays. */
const wrappers = (home: string, { url }: ScriptedModel) => ({
  claude: `
export HOME=${quoted(home)} ANTHROPIC_BASE_URL="\${ANTHROPIC_BASE_URL:-${url}}" CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC=1
[ -n "$ANTHROPIC_AUTH_TOKEN" ] || [ ! -e "$HOME/.signed-in" ] || export CLAUDE_CODE_OAUTH_TOKEN=founder
exec ${quoted(AGENT_TOOLS.claude)} "$@"`,
  // In a home below the temporary folder, where no founder's lies, Codex puts no link to its sandbox; with an older
  // bubblewrap, as Debian 12 has, no command or edit starts without it.
  codex: `
export HOME=${quoted(home)} CODEX_REFRESH_TOKEN_URL_OVERRIDE=${url}/oauth/token
[ "\${TMPDIR:-/tmp}" != ${quoted(os.tmpdir())} ] || export TMPDIR="$HOME/tmp"
exec ${quoted(AGENT_TOOLS.codex)} -c openai_base_url='"${url}/v1"' -c chatgpt_base_url='"${url}/backend-api/"' \\
  -c features.enable_request_compression=false "$@"`,
})

/** Codex insists on a sign-in with an account: this one is made up. */
function codexSignIn() {
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  const account = { chatgpt_plan_type: 'pro', chatgpt_account_id: 'a' }
  const exp = Math.floor(Date.now() / 1000) + 864_000
  const token = `${part({ alg: 'none' })}.${part({ exp, 'https://api.openai.com/auth': account })}.x`
  return JSON.stringify({
    auth_mode: 'chatgpt',
    tokens: { id_token: token, access_token: token, refresh_token: 'r', account_id: 'a' },
    last_refresh: new Date().toISOString(),
  })
}

export async function startTestAgents({ signedIn = true } = {}): Promise<TestAgents> {
  const root = await realpath(await mkdtemp(path.join(os.tmpdir(), 'quorvane-agents-')))
  const [bin, home, folder] = ['tools/bin', 'home', 'work'].map(name => path.join(root, name)) as [
    string,
    string,
    string,
  ]
  const model = await startScriptedModel()
  const places = [bin, folder, path.join(home, '.codex'), path.join(home, 'tmp')]
  await Promise.all(places.map(each => mkdir(each, { recursive: true })))
  for (const [name, script] of Object.entries(wrappers(home, model))) {
    await writeFile(path.join(bin, name), `#!/bin/sh${script}\n`, { mode: 0o755 })
  }
  if (signedIn) {
    await writeFile(path.join(home, '.signed-in'), '')
    await writeFile(path.join(home, '.codex/auth.json'), codexSignIn())
  }
  return {
    model,
    folder,
    home,
    searchPath: [bin, path.dirname(AGENT_TOOLS.codex), process.env.PATH].join(path.delimiter),
    async close() {
      await model.close()
      await rm(root, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
