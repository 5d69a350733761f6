// Saved conversations, automations and projects may name retired models; whoever reads them does so by one table.

export type AgentEffort = 'low' | 'medium' | 'high' | 'xhigh' | 'max' | 'ultra'

export const RETIRED_MODELS: ReadonlyMap<string, string> = new Map([
  ['gpt-6.1-sol', 'gpt-6.2-sol'],
  ['gpt-6-astra', 'gpt-6.2-astra'],
  ['gpt-6-sol', 'gpt-6.2-sol'],
  ['gpt-5.6-terra', 'gpt-6.2-sol'],
  ['gpt-5.6-sol', 'gpt-6.2-sol'],
  ['gpt-5.6-luna', 'gpt-6-luna'],
  ['claude-opus-5', 'claude-opus-5-5'],
  ['claude-sonnet-5', 'claude-sonnet-5-5'],
  ['claude-fable-5-1', 'claude-fable-5-2'],
])

const THINKS_LONGEST = new Set(['gpt-6.2-sol', 'gpt-6.2-astra'])

export const currentSessionModel = (model: string): string => RETIRED_MODELS.get(model) ?? model

export function sessionEfforts(model: string): AgentEffort[] {
  const current = currentSessionModel(model)
  if (current.startsWith('deepseek-')) return ['low', 'high', 'max']
  const efforts: AgentEffort[] = ['low', 'medium', 'high', 'xhigh', 'max']
  return THINKS_LONGEST.has(current) ? [...efforts, 'ultra'] : efforts
}

/** The studio names a model with its provider before a colon. */
export const studioModelEfforts = (id: string): AgentEffort[] =>
  sessionEfforts(id.slice(id.lastIndexOf(':') + 1))
