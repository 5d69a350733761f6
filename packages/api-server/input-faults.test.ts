import { expect, it } from 'vitest'
import { type ZodType, z } from 'zod'
import { faultOf, plainFaultOf } from './input-faults.ts'

const faults = (schema: ZodType, value: unknown) =>
  z.object({ lead: z.object({ nextStep: schema }) }).safeParse({ lead: { nextStep: value } }).error!

it.each<[string, ZodType, unknown]>([
  ['“Next step” must have at most 2 characters.', z.string().max(2), 'abc'],
  ['“Next step” can’t be empty.', z.string().min(1), ''],
  ['“Next step” must have at most 1 entry.', z.array(z.string()).max(1), ['a', 'b']],
  ['An entry of “Next step” must have at most 1 character.', z.array(z.string().max(1)), ['ab']],
  ['“Next step” must be more than 0.', z.number().positive(), 0],
  ['“Next step” must be a whole number.', z.int(), 1.5],
  ['“Next step” must be a web address, such as https://example.com.', z.url(), 'tea'],
  ['“Next step” must be a date, written as YYYY-MM-DD.', z.union([z.iso.date(), z.null()]), 'soon'],
  ['“Next step” is missing or not valid.', z.union([z.string(), z.number()]), null],
  ['Say what comes next.', z.string().min(1, 'Say what comes next.'), ''],
])('tells a founder: %s', (sentence, schema, value) => {
  expect(plainFaultOf(faults(schema, value))).toBe(sentence)
})

it('tells an agent what it may choose from, and where', () => {
  expect(faultOf(faults(z.enum(['call', 'write']), 'wait'))).toMatch(/"call"\|"write" \(lead\.nextStep\)$/)
})
