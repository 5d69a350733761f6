// What was wrong with a tool server's answers stands beside its connection, for whoever develops the server, until the
// same is answered rightly.
import type { Means } from '../../means.ts'
import { saveCheck } from '../checks.ts'
import { type ConnectionRow, connectionsOf } from '../connection.ts'
import { type AnswerFault, type KeptCheck, lastCheck } from './company-server.ts'

/** Of one tool. */
const MOST_FAULTS = 50

interface Answered {
  tool: string
  /** The metrics or conversations that the answer was to tell of. */
  asked: string[]
  faults: Omit<AnswerFault, 'tool'>[]
}

const nameOf = (tool: string) => tool.slice(0, 64)

export const faultsOf = (services: Means, { id, workspace_id }: ConnectionRow, tool: string) => {
  const connection = connectionsOf(services.store, workspace_id, 'company-mcp').find(one => one.id === id)
  const faults = connection ? (lastCheck(connection).answerFaults ?? []) : []
  return faults.filter(fault => fault.tool === nameOf(tool))
}

/** False when there is no room for all that didn't come in. */
export function keepFaults(
  services: Means,
  { id, workspace_id }: ConnectionRow,
  { tool, asked, faults }: Answered,
): boolean {
  const connection = connectionsOf(services.store, workspace_id, 'company-mcp').find(one => one.id === id)
  if (!connection) return true
  const check = lastCheck(connection)
  const known = check.answerFaults ?? []
  const name = nameOf(tool)
  const found = faults.map(({ fault, ...more }) => ({ tool: name, ...more, fault: fault.slice(0, 300) }))
  const own = [...known.filter(one => one.tool === name && one.of && !asked.includes(one.of)), ...found]
  // What didn't come in must be remembered, or nobody would ask for it again.
  const missed = own.filter(({ isRead }) => !isRead)
  const kept = [...missed, ...own.filter(({ isRead }) => isRead)]
    .slice(0, MOST_FAULTS)
    .sort((a, b) => ((a.of ?? '') < (b.of ?? '') ? -1 : 1))
  const next: KeptCheck = { ...check, answerFaults: [...known.filter(one => one.tool !== name), ...kept] }
  // Said only then: whoever hears of it reads again.
  const essence = ({ answerFaults = [] }: KeptCheck) => JSON.stringify(answerFaults)
  if (essence(next) !== essence(check)) saveCheck(services, connection, next)
  return missed.length <= MOST_FAULTS
}
