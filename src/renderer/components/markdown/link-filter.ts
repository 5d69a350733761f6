const UUID = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}'
const RECORDS = [
  'operations/cases',
  'operations/triage',
  'automations/runs',
  'automations',
  'product',
  'artifacts',
  'initiatives',
  'missions',
  'growth/posts',
].join('|')

const KEPT = [
  new RegExp(`^/(${RECORDS})/${UUID}$`, 'i'),
  new RegExp(`^/(initiatives|missions)/${UUID}/plan/${UUID}$`, 'i'),
  new RegExp(`^/observe/${UUID}([?]check=${UUID})?$`, 'i'),
  /^https?:[/][/]./i,
]

/** Agents may point at records and at the web, at nothing else; no picture is ever loaded from a text. */
export const keptAddress = (address: string, kind: 'href' | 'src' | (string & {})): string | undefined =>
  kind === 'href' && KEPT.some(form => form.test(address)) ? address : undefined
