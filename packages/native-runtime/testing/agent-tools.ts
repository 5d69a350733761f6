import { execFileSync } from 'node:child_process'
import { createRequire } from 'node:module'
import path from 'node:path'

// By its name, since measurements run from a bundle elsewhere.
const installer = createRequire(import.meta.url).resolve('@quorvane/native-runtime/agent-tools')
const folder = execFileSync(process.execPath, [installer], { encoding: 'utf8' }).trim()
const tool = (name: string) => path.join(folder, 'node_modules/.bin', name)

/** The real tools; the first import on a machine downloads them. */
export const AGENT_TOOLS = { claude: tool('claude'), codex: tool('codex') }
