import { TRPCError } from '@trpc/server'
import type { ZodError, ZodType, z } from 'zod'

export type Reason =
  | 'CLIENT_UPDATE_REQUIRED'
  /** The founder may go on with a conversation on their other device. */
  | 'SESSION_CAN_CONTINUE_IN_CLOUD'
  | 'SESSION_CAN_CONTINUE_ON_MAC'

/** A "no" with a sentence for the founder. Anything else that is thrown is our fault and stays in the log. */
export class Refusal extends TRPCError {
  constructor(
    code: TRPCError['code'],
    message: string,
    readonly reason?: Reason,
    /** The route where the founder settles what stands in the way. */
    readonly place?: string,
  ) {
    super({ code, message })
  }
}

export const notFound = (what: string) => new Refusal('NOT_FOUND', `This ${what} was not found.`)

/** The first fault of an input. Our own sentences stand alone; the library's need the name of the field. */
export function faultOf({ issues: [first] }: Pick<ZodError, 'issues'>): string {
  if (!first) return 'This request is not valid.'
  const issue = first.code === 'invalid_union' ? (nearest(first.errors) ?? first) : first
  return issue.message.endsWith('.') ? issue.message : `${issue.message} (${issue.path.join('.')})`
}

/** Of the kinds that a value may have, the one that it misses least. */
const nearest = (kinds: ZodError['issues'][]) =>
  kinds.toSorted((one, other) => one.length - other.length)[0]?.[0]

/** For what a procedure's own input schema can't check, since it depends on the records. */
export function checked<Schema extends ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const result = schema.safeParse(value)
  if (!result.success) throw new Refusal('BAD_REQUEST', faultOf(result.error))
  return result.data
}
