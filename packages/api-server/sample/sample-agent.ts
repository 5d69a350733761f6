// Plays the founder's device while the sample is written: it reports turns and designs from a script, through the
// same procedures as a real device.
import { createHash, randomUUID } from 'node:crypto'
import type { RunnerItem, RunnerSignal } from '../runner/records.ts'
import { designPictures } from './design-pictures.ts'
import { designSource } from './design-source.ts'
import type { Founder } from './sample-founder.ts'

type Told = Parameters<Founder['reportRunnerTurn']>[0]['entries'][number]
export type Entry = Told | { kind: 'call'; name: string; input: Record<string, unknown> }

export const calls = (name: string, input: Record<string, unknown>): Entry => ({ kind: 'call', name, input })

const DEVICE = { deviceId: 'sample', name: 'Sample device', appVersion: '0.1.0' }
const ready = { state: 'ready', detail: 'Ready' }

export interface SampleAgent {
  /** Tells what happened in the conversation's open turn; answers what each of its calls made. */
  reports(sessionId: string, ...entries: Entry[]): Promise<unknown[]>
  ends(sessionId: string, failure?: string): Promise<void>
  /** Takes up a design, which no device of the founder's will then draw. */
  begins(jobId: string): Promise<unknown>
  designs(jobId: string, projectId: string, summary: string): Promise<void>
  /** Delivers a film that was uploaded as the cut that was asked for. */
  renders(renderId: string, storageKey: string): Promise<void>
}

const isSignal = (item: RunnerItem): item is RunnerSignal =>
  item.kind === 'cancel' || item.kind === 'prompt-answer' || item.kind === 'steer'

/** `finishing`: takes nothing new, and only stands for the work that the sample shows under way. */
export async function connectSampleDevice(
  founder: Founder,
  finishing: string[] | null,
  hear: (signal: RunnerSignal) => Promise<void> = async () => {},
) {
  const work = await founder.onRunnerWork({
    ...DEVICE,
    capabilities: finishing ? [] : ['agent', 'studio', 'video'],
    probes: { claude: ready, codex: ready, deepseek: ready },
    running: finishing ?? [],
  })
  const items = work[Symbol.asyncIterator]()
  await items.next()
  const attend = async () => {
    for (let next = await items.next(); !next.done; next = await items.next())
      if (isSignal(next.value)) await hear(next.value)
      else if (next.value.kind === 'stills') await showStill(founder, next.value.executionId)
  }
  attend().catch(cause => console.error('[sample]', cause))
}

/** Whatever the film, its agent sees one grey picture of it. */
async function showStill(founder: Founder, executionId: string) {
  const { default: sharp } = await import('sharp')
  const grey = { width: 36, height: 64, channels: 3 as const, background: '#777' }
  const jpeg = (await sharp({ create: grey }).jpeg().toBuffer()).toString('base64')
  const result = { durationSeconds: 4, pictures: [{ atSeconds: 2, jpeg }] }
  await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed', result } })
}

export function sampleAgent(founder: Founder): SampleAgent {
  const claim = (executionId: string) => founder.claimRunnerWork({ executionId, deviceId: DEVICE.deviceId })
  const openTurn = async (sessionId: string) => {
    const { run } = await founder.getMission({ sessionId })
    if (!run || run.finishedAt) throw new Error('The sample reports a turn that is not open.')
    if (run.status === 'Queued') await claim(run.id)
    return run.id
  }
  return {
    async reports(sessionId, ...entries) {
      const executionId = await openTurn(sessionId)
      const answers: unknown[] = []
      for (const entry of entries)
        if (entry.kind === 'call') {
          const { answer } = await founder.callRunnerTool({ ...entry, executionId, callId: randomUUID() })
          answers.push(answer)
        } else await founder.reportRunnerTurn({ executionId, entries: [entry] })
      return answers
    },
    async ends(sessionId, failure) {
      const outcome = failure ? { kind: 'failed' as const, message: failure } : { kind: 'completed' as const }
      await founder.answerRunnerWork({ executionId: await openTurn(sessionId), outcome })
    },
    begins: claim,
    async renders(executionId, storageKey) {
      await claim(executionId)
      await founder.deliverRunnerCut({ executionId, storageKey })
    },
    async designs(jobId, projectId, summary) {
      await claim(jobId)
      const handoff = {
        projectId,
        checkpoint: 3,
        checkpointContentHash: createHash('sha256').update(projectId).digest('hex'),
        reviewStatus: 'passed',
        reviewSummary: summary,
        ...designSource(),
        projections: {},
        ...(await designPictures()),
      }
      await founder.deliverRunnerDesign({
        jobId,
        executionId: jobId,
        result: { success: true, projectId, summary, handoff },
      })
    },
  }
}
