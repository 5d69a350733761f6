import { parseStudioQuestionForm } from '@shared/studio/question-form.ts'
import { sameSnapshot } from '../../workspace/tree/snapshot.ts'
import type { NativeCreatorDeps } from '../creator.ts'
import { studioQuestionFormJsonSchema } from '../question-form.ts'
import type { HostTool } from '../runtime.ts'
import type { RunState } from './run-state.ts'

const QUESTIONS_SENT = 'Questions sent; end your turn now with one short sentence. Do not edit or render.'

export const askFounderTool = (state: RunState, { onEvent }: NativeCreatorDeps): HostTool => ({
  name: 'ask_founder',
  description:
    'Show the founder one short form of design decisions, before any edit; then your turn ends. Every question is optional: a skipped one is yours to decide.',
  readOnly: true,
  inputSchema: studioQuestionFormJsonSchema,
  async invoke(input) {
    if (state.questions) throw new Error(QUESTIONS_SENT)
    if (!sameSnapshot(state.before, state.now()))
      throw new Error("Questions come before edits; finish this turn's work instead.")
    state.questions = parseStudioQuestionForm(input)
    onEvent({ type: 'status', note: 'Waiting on your answers' })
    return {
      sent: true,
      message:
        'The founder sees your questions. End your turn now with one short sentence; do not edit or render.',
    }
  },
})

/** The answers may change everything, so nothing more is done before they are there. */
export const afterQuestionsRefused = (tool: HostTool, state: RunState): HostTool => ({
  ...tool,
  async invoke(input) {
    if (state.questions) throw new Error(QUESTIONS_SENT)
    return tool.invoke(input)
  },
})
