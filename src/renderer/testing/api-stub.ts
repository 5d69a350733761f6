// The network of a test: a table of answers in place of the server. Everything above it is the real thing.
import type { AppRouter } from '@quorvane/api-server'
import { TRPCClientError, type TRPCLink } from '@trpc/client'
import type { inferRouterInputs, inferRouterOutputs } from '@trpc/server'
import { observable } from '@trpc/server/observable'

type Inputs = inferRouterInputs<AppRouter>
type Outputs = inferRouterOutputs<AppRouter>
type Answer<Output> = Output | Promise<Output>

/** Procedure to its answer, or to a function of its input; one that throws `refusal(…)` refuses. */
export type Answers = {
  [Name in keyof Outputs]?: Answer<Outputs[Name]> | ((input: Inputs[Name]) => Answer<Outputs[Name]>)
}

export interface ApiCall {
  path: string
  input: unknown
}

type Listener = { path: string; next(data: unknown): void; state(lost: boolean): void }

export function refusal(code: string, message: string, reason?: string, place?: string) {
  return new TRPCClientError<AppRouter>(message, {
    result: { error: { code: -32_000, message, data: { code, reason, place } } } as never,
  })
}

export function createApiStub(answers: Answers) {
  const calls: ApiCall[] = []
  const streams = new Set<Listener>()

  const link: TRPCLink<AppRouter> =
    () =>
    ({ op }) =>
      observable(observer => {
        calls.push({ path: op.path, input: op.input })
        if (op.type === 'subscription') {
          const listener: Listener = {
            path: op.path,
            next: data => observer.next({ result: { data } }),
            state(lost) {
              observer.next({
                result: { type: 'state', state: lost ? 'connecting' : 'pending', error: null },
              })
              if (!lost) observer.next({ result: { type: 'started' } })
            },
          }
          listener.state(false)
          streams.add(listener)
          return () => {
            streams.delete(listener)
          }
        }
        const answer: unknown = Object.hasOwn(answers, op.path)
          ? answers[op.path as keyof Answers]
          : undefined
        if (answer === undefined) {
          observer.error(refusal('NOT_FOUND', `This test has no answer for ${op.path}`))
          return
        }
        // A turn later, as any network.
        Promise.resolve()
          .then(() => (typeof answer === 'function' ? answer(op.input) : answer))
          .then(
            data => {
              observer.next({ result: { data: structuredClone(data) } })
              observer.complete()
            },
            (error: Error) => observer.error(TRPCClientError.from(error)),
          )
      })

  const heard = (path: string) => [...streams].filter(stream => stream.path === path)
  return {
    link,
    calls,
    /** The calls of one procedure, in order. */
    called: (path: string) => calls.filter(call => call.path === path),
    stream: (path: string) => ({
      open: () => heard(path).length,
      emit: (data: unknown) => {
        for (const stream of heard(path)) stream.next(data)
      },
      drop: () => {
        for (const stream of heard(path)) stream.state(true)
      },
      restore: () => {
        for (const stream of heard(path)) stream.state(false)
      },
    }),
  }
}
