import type { SalesPipelineDocument } from '@quorvane/api-server'
import { expect, test } from 'vitest'
import { pipelineDraft, toPipeline } from './pipeline-draft.ts'

const pipeline: SalesPipelineDocument = {
  revision: 1,
  stages: [],
  lostReasons: [],
  cadenceDays: [3],
  fields: [],
  goal: null,
}

test.each([
  ['1250.5', 1250.5],
  ['12,5', 12.5],
  ['1.250,5', 1250.5],
  // Either of two numbers.
  ['1,250', null],
  ['0', null],
  ['many', null],
])('a goal of "%s" is %s', (goalTarget, target) => {
  const made = toPipeline({ ...pipelineDraft(pipeline), goalLabel: 'Berths', goalTarget })
  if (target === null) expect(made).toMatch(/^A goal’s target is a number above zero/)
  else expect(made).toMatchObject({ goal: { label: 'Berths', target } })
})
