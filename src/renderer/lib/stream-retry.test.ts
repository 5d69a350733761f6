import type { AppRouter } from '@quorvane/api-server'
import { createTRPCClient, TRPCClientError, type TRPCLink } from '@trpc/client'
import { type Observer, observable } from '@trpc/server/observable'
import { beforeEach, expect, it, vi } from 'vitest'
import { refusal } from '../testing/api-stub.ts'
import { streamRetryLink } from './stream-retry.ts'

interface Connection extends Observer<{ result: object }, unknown> {
  input: unknown
  closed: boolean
}

function openStream() {
  const connections: Connection[] = []
  const network: TRPCLink<AppRouter> =
    () =>
    ({ op }) =>
      observable(observer => {
        const connection = { ...(observer as Observer<unknown, unknown>), input: op.input, closed: false }
        connections.push(connection)
        return () => {
          connection.closed = true
        }
      })
  const events: unknown[] = []
  const errors: unknown[] = []
  const ended = vi.fn()
  const client = createTRPCClient<AppRouter>({ links: [streamRetryLink(), network] })
  const subscription = client.onWorkspaceUpdate.subscribe(
    { workspaceSlug: 'northwind' },
    { onData: event => events.push(event), onError: error => errors.push(error), onComplete: ended },
  )
  const lost = new TRPCClientError('Connection unavailable')
  return {
    connections,
    events,
    errors,
    ended,
    subscription,
    latest: () => connections.at(-1)!,
    lose: () => connections.at(-1)!.error(lost),
    greet: () => connections.at(-1)!.next({ result: { type: 'started' } }),
    /** Milliseconds until it connects again. */
    wait() {
      const before = connections.length
      const start = Date.now()
      vi.advanceTimersToNextTimer()
      expect(connections).toHaveLength(before + 1)
      return Date.now() - start
    },
  }
}

beforeEach(() => {
  vi.useFakeTimers()
})

it('waits 1, 2 and 4 seconds, then always 5', () => {
  const stream = openStream()
  const waits = Array.from({ length: 6 }, () => {
    stream.lose()
    return stream.wait()
  })
  expect(waits).toEqual([1000, 2000, 4000, 5000, 5000, 5000])
  expect(stream.errors).toEqual([])
})

it('starts over after a good connection, and only then', () => {
  const stream = openStream()
  const fail = () => {
    stream.lose()
    return stream.wait()
  }
  fail()
  fail()
  stream.greet()
  expect(fail()).toBe(4000)
  stream.greet()
  vi.advanceTimersByTime(60_000)
  expect(fail()).toBe(1000)
  expect(fail()).toBe(2000)
  stream.latest().next({ result: { data: { id: '7', data: {} }, id: '7' } })
  expect(fail()).toBe(1000)
})

it('takes a dropped connection from the browser, which would keep its own pace', () => {
  const stream = openStream()
  const error = new TRPCClientError('')
  stream.latest().next({ result: { type: 'state', state: 'connecting', error: null } })
  vi.advanceTimersByTime(9_000)
  expect(stream.connections).toHaveLength(1)
  stream.latest().next({ result: { type: 'state', state: 'connecting', error } })
  stream.latest().next({ result: { type: 'state', state: 'connecting', error } })
  expect(stream.latest().closed).toBe(true)
  expect(stream.wait()).toBe(1000)
  expect(vi.getTimerCount()).toBe(0)
})

it('resumes after the last event, whatever ended the connection', () => {
  const stream = openStream()
  stream.latest().next({ result: { id: '7', data: { id: '7' } } })
  stream.latest().next({ result: { type: 'stopped' } })
  stream.latest().complete()
  stream.wait()
  stream.lose()
  stream.wait()
  expect(stream.latest().input).toEqual({ workspaceSlug: 'northwind', lastEventId: '7' })
  expect(stream.events).toHaveLength(1)
  expect(stream.ended).not.toHaveBeenCalled()
})

it.each(['UNAUTHORIZED', 'FORBIDDEN', 'NOT_FOUND', 'BAD_REQUEST'])('does not ask again after %s', code => {
  const stream = openStream()
  stream.latest().error(refusal(code, 'No'))
  vi.advanceTimersByTime(60_000)
  expect(stream.connections).toHaveLength(1)
  expect(stream.errors).toHaveLength(1)
})

it('stops with the screen, also between two attempts', () => {
  const stream = openStream()
  stream.lose()
  stream.subscription.unsubscribe()
  vi.advanceTimersByTime(60_000)
  expect(stream.connections).toHaveLength(1)
})
