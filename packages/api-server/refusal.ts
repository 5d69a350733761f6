import { TRPCError } from '@trpc/server'

export type Reason =
  'CLIENT_UPDATE_REQUIRED' | 'SESSION_CAN_CONTINUE_IN_CLOUD' | 'SESSION_CAN_CONTINUE_ON_MAC'

/** A "no" with a sentence for the founder. Anything else that is thrown is our fault and stays in the log. */
export class Refusal extends TRPCError {
  constructor(
    code: TRPCError['code'],
    message: string,
    readonly reason?: Reason,
  ) {
    super({ code, message })
  }
}

export const notFound = (what: string) => new Refusal('NOT_FOUND', `This ${what} was not found.`)
