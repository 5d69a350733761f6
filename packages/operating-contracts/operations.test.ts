import { expect, it } from 'vitest'
import { operationActionSchema, operationContractSchema } from './operations.ts'

const marina = { key: 'marina', label: 'Marina', required: true, type: 'identity' }
const amount = { key: 'cents', label: 'Amount', required: true, type: 'integer', minimum: 1, maximum: 9 }
const contract = {
  schemaVersion: 1,
  key: 'credit_marina',
  title: ' Credit a marina ',
  description: 'Adds a credit.',
  targetField: 'marina',
  fields: [marina, amount],
  effects: ['credit_balance'],
}
const TARGET = 'Declare unique fields and one required target identity.'
const REQUEST_KEY = 'The request key must be a required text field of at least 64 characters.'
const key = (maxLength: number) => ({ key: 'request', label: 'Key', required: true, type: 'text', maxLength })

it.each([
  ['a sound contract', {}, []],
  ['an optional target', { fields: [{ ...marina, required: false }] }, [TARGET]],
  ['two fields of one name', { fields: [marina, marina] }, [TARGET]],
  ['a target that is no identity', { targetField: 'cents' }, [TARGET]],
  ['a short request key', { fields: [marina, key(63)], requestKeyField: 'request' }, [REQUEST_KEY]],
  ['a request key', { fields: [marina, key(64)], requestKeyField: 'request' }, []],
  [
    'raw dispatch',
    { fields: [marina, { ...amount, key: 'toolName' }] },
    ['Raw dispatch fields are not supported.'],
  ],
  [
    'bounds the wrong way',
    { fields: [marina, { ...amount, minimum: 10 }] },
    ['The minimum must not exceed the maximum.'],
  ],
  [
    'faults of several fields, kind by kind',
    { fields: [marina, { ...amount, minimum: 10 }, { ...amount, key: 'toolName' }] },
    ['Raw dispatch fields are not supported.', 'The minimum must not exceed the maximum.'],
  ],
  ['a raw dispatch key', { key: 'run_SQL' }, ['Raw dispatch operations are not supported.']],
  ['a key that only sounds like it', { key: 'sqlite_sync' }, []],
])('%s', (_what, change, faults) => {
  const result = operationContractSchema.safeParse({ ...contract, ...change })
  expect(result.error?.issues.map(issue => issue.message) ?? []).toEqual(faults)
})

it('trims names, and refuses what it does not list', () => {
  expect(operationContractSchema.parse(contract).title).toBe('Credit a marina')
  expect(operationContractSchema.safeParse({ ...contract, more: 1 }).success).toBe(false)
  expect(operationActionSchema.safeParse(undefined).success).toBe(false)
})
