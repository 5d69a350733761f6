// Ids in the inputs of procedures and agents' tools say whose they are. From this the isolation test tries each of
// them with the records of others, from the day that it exists.
import { z } from 'zod'

/** Names a value of a record, as "table.column". */
export const fieldOf = (...places: string[]) => z.string().meta({ record: places })

/** The id of a record of this table, or of one of several. */
export const idOf = (...tables: string[]) => fieldOf(...tables.map(table => `${table}.id`))

/** An id that the caller makes up, such as the one by which a repeated request is known. */
export const madeId = z.string().min(1).max(200).meta({ record: [] })
