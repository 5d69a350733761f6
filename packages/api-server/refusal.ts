import { TRPCError } from '@trpc/server'
import type { ZodType, z } from 'zod'
import { plainFaultOf } from './input-faults.ts'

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

/** An outside system lets nobody in with this key, token or password. */
export class KeyRefused extends Refusal {}

export const notFound = (what: string) => new Refusal('NOT_FOUND', `This ${what} was not found.`)

/** For what a procedure's own input schema can't check, since it depends on the records. */
export function checked<Schema extends ZodType>(
  schema: Schema,
  value: unknown,
  inWords = plainFaultOf,
): z.output<Schema> {
  const result = schema.safeParse(value)
  if (!result.success) throw new Refusal('BAD_REQUEST', inWords(result.error))
  return result.data
}
