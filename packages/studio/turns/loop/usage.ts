import type { CreatorResult } from '../../author/index.ts'

export type Usage = Pick<CreatorResult, 'inputTokens' | 'outputTokens' | 'costCents'>

export const NO_USAGE: Usage = { inputTokens: 0, outputTokens: 0, costCents: 0 }

const isCount = (value: number) => Number.isSafeInteger(value) && value >= 0

export function addUsage(total: Usage, { costCents, inputTokens, outputTokens }: Usage): Usage {
  if (![inputTokens, outputTokens, costCents].every(isCount))
    throw new Error('Workspace loop received invalid usage')
  const sum = {
    inputTokens: total.inputTokens + inputTokens,
    outputTokens: total.outputTokens + outputTokens,
    costCents: total.costCents + costCents,
  }
  if (!isCount(sum.costCents)) throw new Error('Workspace loop cost overflow')
  return sum
}
