// Benchmarks are run on some days only. This one has a server of its own making, which must keep up with the real one.
import { expect, test } from 'vitest'
import measure from '../../bench/renderer.bench.ts'

test('the interface can be measured', async () => {
  const values: string[] = []
  await measure(({ value }) => values.push(value), 1)
  expect(values).toHaveLength(9)
  expect(values.join()).not.toMatch(/NaN|undefined/)
})
