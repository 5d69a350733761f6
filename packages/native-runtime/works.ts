// All that the server may ask of a device, by kind.
import type { ClaimedWork, RunnerOffer, RunnerWork } from '@quorvane/api-server'
import { drawDesign } from './design-job.ts'
import { renderCut, takeStills } from './film-work.ts'
import { probeEngines } from './probe.ts'
import { commandsOf, performTurn } from './turns/turn-work.ts'
import type { Outcome, WorkContext } from './work-context.ts'

export type Perform<Given = unknown> = (
  given: Given,
  offer: RunnerOffer,
  context: WorkContext,
) => Promise<Outcome | null>

/** What waits at the server until a device has done it. */
export const WORKS: { [Kind in keyof ClaimedWork]-?: Perform<NonNullable<ClaimedWork[Kind]>> } = {
  turn: performTurn,
  design: drawDesign,
  cut: renderCut,
}

type Question = Exclude<RunnerWork, RunnerOffer>
export type Answer<Asked = Question> = (question: Asked, context: WorkContext) => Promise<unknown>

/** What somebody waits for now. */
export const ANSWERS: { [Kind in Question['kind']]: Answer<Extract<Question, { kind: Kind }>> } = {
  operation: ({ operation, payload, workspaceId }, { options }) =>
    options.onOperation(operation, payload, { workspaceId }),
  stills: takeStills,
  probes: (_question, { options }) => probeEngines(options.agents?.accountId),
  commands: commandsOf,
}
