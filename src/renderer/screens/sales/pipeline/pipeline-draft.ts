import type { SalesPipelineDocument } from '@quorvane/api-server'
import { numberOf } from '../../../components/fields/typed-amount.ts'

/** The pipeline as it is typed: numbers are texts until they are saved. */
export interface PipelineDraft extends Omit<SalesPipelineDocument, 'cadenceDays' | 'goal'> {
  revision: number
  stages: SalesPipelineDocument['stages']
  lostReasons: SalesPipelineDocument['lostReasons']
  fields: SalesPipelineDocument['fields']
  waits: string[]
  goalLabel: string
  goalTarget: string
}

export const pipelineDraft = ({ cadenceDays, goal, ...document }: SalesPipelineDocument): PipelineDraft =>
  ({
    ...document,
    waits: cadenceDays.map(String),
    goalLabel: goal?.label ?? '',
    goalTarget: goal ? String(goal.target) : '',
  }) as PipelineDraft

/** The document to save, or why it can't be. */
export function toPipeline(draft: PipelineDraft): SalesPipelineDocument | string {
  const { waits, goalLabel, goalTarget, ...document } = draft
  const label = goalLabel.trim()
  if (!label !== !goalTarget) return 'A goal needs a label and a target.'
  const target = numberOf(goalTarget)
  if (label && (target === 'refused' || !target))
    return 'A goal’s target is a number above zero, written as 1250.5.'
  const cadenceDays = waits.map(Number)
  if (cadenceDays.some(days => !Number.isSafeInteger(days) || days < 1))
    return 'Each wait is a whole number of days, one or more.'
  return { ...document, cadenceDays, goal: label ? { label, target } : null } as SalesPipelineDocument
}

type Stages = SalesPipelineDocument['stages']

/** Before the last one, in which deals are won. */
export const withStage = (stages: Stages): Stages =>
  stages.toSpliced(-1, 0, { id: crypto.randomUUID(), name: 'New stage' })

export const movedStage = (stages: Stages, at: number, by: 1 | -1): Stages =>
  stages.with(at, stages[at + by]!).with(at + by, stages[at]!)

interface Named {
  id: string
  name: string
}
export const made = () => ({ id: crypto.randomUUID() })
export const renamed = <One extends Named>(all: readonly One[], id: string, name: string) =>
  all.map(one => (one.id === id ? { ...one, name } : one))
export const without = <One extends Named>(all: readonly One[], id: string) =>
  all.filter(one => one.id !== id)
