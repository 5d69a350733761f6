import { TRPCClientError } from '@trpc/client'
import { expect, it } from 'vitest'
import { refusal } from '../testing/api-stub.ts'
import { apiErrorMessage, ipcErrorMessage } from './errors.ts'

it.each<[string, unknown, string]>([
  ['the server', refusal('FORBIDDEN', 'Not yours.'), 'Not yours.'],
  [
    'a server without words',
    refusal('FORBIDDEN', ''),
    'Quorvane could not reach its server. Check your connection and try again.',
  ],
  [
    'a plain-text 503',
    new TRPCClientError('Unexpected token C'),
    'Quorvane could not reach its server. Check your connection and try again.',
  ],
  ['something else', new Error('No workspace selected.'), 'No workspace selected.'],
  ['nothing readable', { message: 'x' }, 'Something went wrong.'],
])('shows the sentence of %s', (_, error, sentence) => {
  expect(apiErrorMessage(error)).toBe(sentence)
})

it.each<[unknown, string]>([
  [new Error("Error invoking remote method 'auth:sendOtp': Error: Sign in first."), 'Sign in first.'],
  [new Error("Error invoking remote method 'x': TypeError: Not a folder "), 'Not a folder'],
  ['Error: ', 'Fallback'],
  [new Error('HTTP2Error: kept'), 'HTTP2Error: kept'],
  [undefined, 'Fallback'],
])('takes the wrapper off %s', (cause, sentence) => {
  expect(ipcErrorMessage(cause, 'Fallback')).toBe(sentence)
})
