import type { ZodType } from 'zod'
import { appRouter } from '../../router.ts'
import type { Requests } from './company.ts'
import { ofConnections } from './connections.ts'
import { ofFilms } from './films.ts'
import { ofNetworks } from './networks.ts'
import { ofRooms } from './rooms.ts'

/** What the schema of a procedure can't tell: records that belong together, in the state that it needs. */
export const PREPARED: Requests = { ...ofRooms, ...ofNetworks, ...ofConnections, ...ofFilms }

/** What others need goes last. */
const ENDS = /^(cancel|close|stop|resolve|remove|disable|withdraw|clear|restart|answer)/
const turnOf = (name: string) => (name === 'deleteWorkspace' ? 2 : Number(ENDS.test(name)))

/** All that change something, in an order in which each finds what it needs. */
export const MUTATIONS = Object.entries(
  appRouter._def.procedures as unknown as Record<string, { _def: { inputs: ZodType[]; type: string } }>,
)
  .filter(([, { _def }]) => _def.type === 'mutation')
  .sort(([a], [b]) => turnOf(a) - turnOf(b))
