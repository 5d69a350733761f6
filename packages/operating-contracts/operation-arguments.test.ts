import { expect, it } from 'vitest'
import { validateOperationArguments } from './operation-arguments.ts'
import { operationContractSchema } from './operations.ts'

const field = (key: string, rest: object) => ({ key, label: key, required: false, ...rest })
const notes = Array.from({ length: 8 }, (_, index) =>
  field(`note${index}`, { type: 'text', maxLength: 10_000 }),
)
const contract = operationContractSchema.parse({
  schemaVersion: 1,
  key: 'credit_marina',
  title: 'Credit',
  description: 'Credits.',
  targetField: 'marina',
  fields: [
    field('marina', { type: 'identity', required: true }),
    field('cents', { type: 'integer', minimum: -5, maximum: 5 }),
    field('plan', { type: 'enum', options: ['Small', 'Large'] }),
    field('free', { type: 'boolean' }),
    field('request', { type: 'text', maxLength: 64, required: true }),
    field('toString', { type: 'text', maxLength: 10 }),
    ...notes,
  ],
  effects: ['credit_balance'],
  requestKeyField: 'request',
})
const validate = (given: object) => validateOperationArguments(contract, { marina: 'a', ...given })

it('gives back what may be sent: ids trimmed, absent fields left out', () => {
  expect(validate({ marina: ' abc ', cents: -5, note0: '' })).toEqual({ marina: 'abc', cents: -5, note0: '' })
})

it.each([
  { marina: ' ' },
  { marina: 'a'.repeat(201) },
  { cents: 6 },
  { cents: 1.5 },
  { plan: 'small' },
  { free: 'true' },
  { request: 'mine' },
  { other: 1 },
])('refuses %j', given => {
  expect(() => validate(given)).toThrow()
})

it('holds them to 64 KiB as they travel', () => {
  // Each é takes two bytes.
  const full = Object.fromEntries(notes.slice(0, 3).map(({ key }) => [key, 'é'.repeat(10_000)]))
  const rest = 65_536 - new TextEncoder().encode(JSON.stringify({ marina: 'a', ...full, note7: '' })).length
  expect(() => validate({ ...full, note7: 'x'.repeat(rest) })).not.toThrow()
  expect(() => validate({ ...full, note7: 'x'.repeat(rest + 1) })).toThrow('exceed the request limit')
})
