import { expect, it } from 'vitest'
import { runStatusKind } from './run-status.ts'

it.each([
  ['COMPLETED', 'success'],
  ['BUILDING', 'running'],
  ['AwaitingInput', 'pending'],
  ['needs_review', 'pending'],
  ['failed to stop', 'failed'],
  ['cancelled while building', 'stopped'],
  ['HELD', 'stopped'],
  ['', 'stopped'],
])('%j reads %s', (status, kind) => expect(runStatusKind(status)).toBe(kind))
