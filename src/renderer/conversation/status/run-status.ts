export type RunStatusKind = 'success' | 'running' | 'pending' | 'failed' | 'stopped'

/** Tested in this order: a run that "failed to stop" has failed. */
const STEMS: [RunStatusKind, RegExp][] = [
  ['failed', /fail|error|interrupt|crash/],
  ['stopped', /cancel|stop|abandon|skip/],
  ['running', /running|progress|building|working|generating/],
  ['pending', /queue|wait|await|pending|scheduled|review/],
  ['success', /succe|complete|done|pass|approv|resolv/],
]

/** The one reading of every status word, whichever system wrote it. */
export const runStatusKind = (status: string): RunStatusKind =>
  STEMS.find(([, stem]) => stem.test(status.toLowerCase()))?.[0] ?? 'stopped'
