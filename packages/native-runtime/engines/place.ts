// Where an agent tool works: checked, with its own tool server and processes, and cleared away afterwards.
import { realpath, stat } from 'node:fs/promises'
import { safeEnvironment } from '../environment.ts'
import { isBelow } from '../is-below.ts'
import { closedPlaces, realPlace } from '../private-folders.ts'
import { installedTool } from '../probe.ts'
import { providerEnvironment } from '../provider.ts'
import { harmlessSettings } from '../repositories/harmless-settings.ts'
import { linkedHistory } from '../repositories/linked-history.ts'
import { repositoriesWithin } from '../repositories/repositories-within.ts'
import { withholdKey } from '../tools/key-relay.ts'
import { createNativePlannerMcpServer } from '../tools/tool-server.ts'
import type { AgentTurn } from './engine.ts'
import { notReady } from './failure.ts'
import { turnProcesses } from './processes.ts'
import { makeTemporaryFolder, removeTemporaryFolder } from './temporary-folder.ts'

type Wanted = Pick<AgentTurn, 'engine' | 'folder' | 'tools' | 'readable' | 'privateFolders'>

export async function preparePlace({ engine, folder, tools, readable = [], privateFolders = [] }: Wanted) {
  const provided = await providerEnvironment(engine)
  const { file: cli } = await installedTool(engine, { ...safeEnvironment(), ...provided })
  if (!(await isFolder(folder))) throw notReady(engine, 'folder-gone')
  const place = await realpath(folder)
  const { repositories, linked } = await repositoriesWithin(place)
  const [git, history, closed, toolServer, temporary, provider] = await Promise.all([
    harmlessSettings([['-C', place], ...repositories.map(({ args }) => args)], { mayWork: true }),
    linkedHistory(place),
    closedPlaces(privateFolders, [place, ...readable]),
    createNativePlannerMcpServer(tools),
    makeTemporaryFolder(),
    withholdKey(provided),
  ])
  const processes = turnProcesses()
  const shown = [place, ...linked]
  const showsClosed = closed.some(data => shown.some(way => isBelow(way, data) || isBelow(data, way)))
  const workTrees = await Promise.all(git.workTrees.map(realPlace))
  const foundersFiles = await Promise.all(git.founders.map(realPlace))
  const elsewhere = workTrees.filter(tree => !isBelow(place, tree)).map(tree => `core.worktree = ${tree}`)
  const gitSettings = [...git.stubborn, ...elsewhere]
  return {
    folder: place,
    cli,
    environment: {
      ...safeEnvironment(),
      ...git.environment,
      ...provider.environment,
      ...asTemporary(temporary),
    },
    history,
    closed,
    asksForCommands: gitSettings.length > 0 || showsClosed,
    gitSettings,
    // Many keep them elsewhere, behind a link.
    foundersGitFiles: [...new Set([...git.founders, ...foundersFiles])],
    untouchable: [
      ...repositories.flatMap(({ closed }) => closed),
      ...git.included.filter(file => isBelow(place, file)),
    ],
    toolServer,
    temporary,
    processes,
    async clear() {
      await processes.end()
      await toolServer.close()
      await provider.close()
      await removeTemporaryFolder(temporary)
    },
  }
}

/** Windows and its programs know it by the other names. */
const asTemporary = (place: string) => ({ TMPDIR: place, TEMP: place, TMP: place })

const isFolder = (place: string) =>
  stat(place).then(
    info => info.isDirectory(),
    () => false,
  )
