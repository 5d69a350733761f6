// Who carries out what the founder approves. An executor lives in the domain that does the work, in a file of its own,
// and is listed in `executors.ts`.
import type { ActionDefinition, OperationOutcome } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { Means } from '../means.ts'
import type { Touch } from '../store/store.ts'
import type { ActionRow } from './action-row.ts'

export interface Approved {
  services: Means
  accountId: string
  action: ActionRow
}

export interface Dispatched extends Approved {
  executionId: string
  /**
   * Around the request that changes something outside. A `Refusal` out of it is the other side's own no; one that comes
   * after it, as from a read, says nothing of the change, and leaves it unconfirmed.
   */
  tryWrite<Answer>(write: () => Promise<Answer>): Promise<Answer>
}

export interface Settlement {
  /** "unconfirmed": it was sent, but nobody knows whether it took effect. */
  state: 'succeeded' | 'failed' | 'unconfirmed'
  /** What came of it, in words for the founder. */
  summary: string
  outcome?: OperationOutcome
}

interface AnyWork {
  /** Follows, in the same write, when the founder asks for changes or rejects the proposal. */
  declined?(declined: Approved & { touch: Touch }, decision: 'revise' | 'reject'): void
}

interface LocalWork<Payload> extends AnyWork {
  /** Changes records of this server only, so it happens with the approval or not at all. Answers what was done. */
  local(approved: Approved & { touch: Touch }, payload: Payload): string
  /** Follows in the same write, once the proposal no longer counts as waiting. */
  done?(approved: Approved & { touch: Touch }): void
}

interface OutsideWork<Payload> extends AnyWork {
  /** The route where the founder sees what became of it, and settles it. */
  place(payload: Payload, action: ActionRow): string
  /** The other side only took it on: whoever proposed it hears of the result, not of that. */
  goesOn?: true
  /** Of what no conversation asked for, the founder hears that it was done, too. */
  tellsDone?: true
  /** How the founder tries again what failed. Whoever proposed it hears it, and doesn't propose it anew beside that. */
  again?: string
  /** Where an answer got lost it looks for what came of it, and only then asks the founder, by `tellFounder`. */
  asksLater?: true
  /** Refuses, in the write of the approval, what can't be carried out any more; the proposal stays as it is. */
  check?(approved: Approved, payload: Payload): void
  /**
   * Reaches outside, after the approval is on disk, and is never called again for the same execution. It passes the
   * execution's id on as the key by which the other side knows a repeated request, sets its own time limits, and
   * makes its change in `tryWrite`.
   */
  outside(approved: Dispatched, payload: Payload): Promise<Settlement>
  /** After a start, for what was under way: what own records know of it; null when nobody can tell. */
  known?(approved: Approved): Settlement | null
  /** Brings own records in line, in the write that settles the execution; the founder may settle it too. */
  settled?(approved: Approved & { touch: Touch }, payload: Payload, state: Settlement['state']): void
}

type Work<Payload> = LocalWork<Payload> | OutsideWork<Payload>
export type Executor = { definition: ActionDefinition } & Work<unknown>

export const executor = <Payload extends z.ZodType>(
  definition: ActionDefinition<Payload>,
  work: Work<z.output<Payload>>,
): Executor => ({ definition, ...(work as Work<unknown>) })

/** By type of action. */
export type Executors = ReadonlyMap<string, Executor>

export const executorsOf = (list: Executor[]): Executors =>
  new Map(list.map(executor => [executor.definition.type, executor]))
