// What Codex's commands see of the disk besides the folder that they work in.
import { readdir } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import type { Environment } from '../../environment.ts'
import { closedPlaces } from '../../private-folders.ts'
import { turnProcesses } from '../processes.ts'
import { type AppServer, introduce, startAppServer } from './app-server.ts'
import { toolFolders } from './tool-folders.ts'

/** What the founder set up for Codex itself. */
export interface FoundersConfig {
  mcp_servers?: object | null
  windows?: { sandbox?: string | null } | null
  /** Some commands may leave the sandbox without a question, as "Don't ask again" in Codex itself notes down. */
  hasRules?: boolean
}

interface ConfigLayer {
  name: { file?: string; dotCodexFolder?: string }
  disabledReason: string | null
}

export async function foundersConfig(server: AppServer, cwd: string): Promise<FoundersConfig> {
  const { config, layers } = await server.call<{ config: FoundersConfig; layers: ConfigLayer[] | null }>(
    'config/read',
    { cwd, includeLayers: true },
  )
  return { ...config, hasRules: await hasRules(layers ?? []) }
}

async function hasRules(layers: ConfigLayer[]) {
  const folders = layers.flatMap(({ name: { file, dotCodexFolder }, disabledReason }) =>
    disabledReason ? [] : (dotCodexFolder ?? (file ? path.dirname(file) : [])),
  )
  const files = folders.map(folder => readdir(path.join(folder, 'rules')).catch(() => []))
  return (await Promise.all(files)).flat().some(name => name.endsWith('.rules'))
}

export interface CodexSandbox {
  settings: Record<string, string>
  filesystem: Record<string, 'read' | 'deny'>
}

/** Codex reads a path with one of these as a pattern, and takes patterns only for what is closed. */
export const PATTERN = /[[\]*?]/

const closedAs = (place: string) => {
  const pattern = place.replace(new RegExp(PATTERN, 'g'), '[$&]')
  return pattern === place ? [place] : [pattern, `${pattern}/**`]
}

const all = <Access extends string>(places: readonly string[], access: Access) =>
  Object.fromEntries(places.map(place => [place, access]))

/** On Windows Codex works in no sandbox that hides the disk at large. */
export const canHideDisk = (platform: string) => platform !== 'win32'

export function sandboxFor(
  { windows }: FoundersConfig,
  { readable, closed }: Record<'readable' | 'closed', readonly string[]>,
  platform = process.platform,
): CodexSandbox {
  const denied = all(closed.flatMap(closedAs), 'deny')
  if (canHideDisk(platform))
    return { settings: {}, filesystem: { ...all([':minimal', ...readable], 'read'), ...denied } }
  // The founder's own, which an administrator set up, keeps single places closed. This one anybody has, and it can't.
  const sandbox = windows?.sandbox ?? 'unelevated'
  return {
    settings: { 'windows.sandbox': sandbox },
    filesystem: { ':root': 'read', ...(sandbox !== 'unelevated' && denied) },
  }
}

/** The same for a run whose settings must be there before it starts: Codex tells its place only while it runs. */
export async function codexSandbox(
  cli: string,
  environment: Environment,
  folder: string,
  privateFolders: readonly string[] = [],
): Promise<CodexSandbox> {
  const processes = turnProcesses()
  const place = { cli, folder: os.tmpdir(), environment, processes }
  const server = startAppServer(place, { hear() {}, answer: async () => ({}) })
  try {
    // One that can't start says so in the run itself.
    const starts = await introduce(server).then(
      () => true,
      () => false,
    )
    const readable = await toolFolders(place)
    if (canHideDisk(process.platform) || !starts) return sandboxFor({}, { readable, closed: [] })
    const closed = await closedPlaces(privateFolders, [folder])
    return sandboxFor(await foundersConfig(server, place.folder), { readable, closed })
  } finally {
    server.close()
    await processes.end()
  }
}
