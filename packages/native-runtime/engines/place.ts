// Where an agent tool works: checked, with its own tool server and processes, and cleared away afterwards.
import { mkdtemp, realpath, rm, stat } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { safeEnvironment } from '../environment.ts'
import { installedTool } from '../probe.ts'
import { providerEnvironment } from '../provider.ts'
import { withholdKey } from '../tools/key-relay.ts'
import { createNativePlannerMcpServer } from '../tools/tool-server.ts'
import type { AgentTurn } from './engine.ts'
import { notReady } from './failure.ts'
import { turnProcesses } from './processes.ts'

type Wanted = Pick<AgentTurn, 'engine' | 'folder' | 'tools'>

export async function preparePlace({ engine, folder, tools }: Wanted) {
  const provided = await providerEnvironment(engine)
  const { file: cli } = await installedTool(engine, { ...safeEnvironment(), ...provided })
  if (!(await isFolder(folder))) throw notReady(engine, 'folder-gone')
  const [toolServer, temporary, provider] = await Promise.all([
    createNativePlannerMcpServer(tools),
    mkdtemp(path.join(os.tmpdir(), 'quorvane-turn-')),
    withholdKey(provided),
  ])
  const processes = turnProcesses()
  return {
    folder: await realpath(folder),
    cli,
    environment: { ...safeEnvironment(), ...provider.environment, TMPDIR: temporary },
    toolServer,
    temporary,
    processes,
    async clear() {
      await processes.end()
      await toolServer.close()
      await provider.close()
      await rm(temporary, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
    },
  }
}

const isFolder = (place: string) =>
  stat(place).then(
    info => info.isDirectory(),
    () => false,
  )
