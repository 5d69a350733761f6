import { answeredQuestion } from '@quorvane/operating-contracts'
import { openDraft } from '../../data/drafts/draft.ts'
import { ownDrafts, useOwnDraft, useOwnKey } from '../../data/drafts/own-drafts.ts'
import type { PromptQuestion, RunPrompt } from '../../data/run-prompt.model.ts'

export interface PromptAnswer {
  decision: 'allow' | 'allow_session' | 'deny'
  /** Why it was denied, when the founder said so. */
  message?: string
  /** Question text to answer text. */
  answers?: Record<string, string>
}

/** What was typed and picked, but not answered yet. */
export interface PromptDraft {
  reason?: string
  replies?: readonly Reply[]
  /** The founder wrote to the agent instead, which allows nothing. */
  wroteInstead?: true
}
const drafts = ownDrafts<PromptDraft>('qv:prompt')

/** After a restart the agent asks the same again, under another id: what was typed for it is still there. */
const draftId = ({ id, build, missionId, room, questions }: RunPrompt) =>
  questions.length === 0
    ? id
    : JSON.stringify([build?.id ?? missionId ?? room?.id, ...questions.map(({ question }) => question)])

export const usePromptDraft = (prompt: RunPrompt) => useOwnDraft(drafts, draftId(prompt))

/** What the founder chose and typed for one question. */
export interface Reply {
  picked: readonly string[]
  other: string
}
export const NO_REPLY: Reply = { picked: [], other: '' }

/** What counts of what was picked: one's own words take the place of a single option, and stand beside several. */
export const chosen = ({ picked, other }: Reply, { multiSelect }: PromptQuestion) =>
  multiSelect || !other.trim() ? picked : []

export function pick(reply: Reply, question: PromptQuestion, label: string): Reply {
  const { picked, other } = reply
  if (chosen(reply, question).includes(label)) return { picked: picked.filter(one => one !== label), other }
  return question.multiSelect ? { picked: [...picked, label], other } : { picked: [label], other: '' }
}

export const answerOf = (reply: Reply, question: PromptQuestion) =>
  [...chosen(reply, question), reply.other.trim()].filter(Boolean).join(', ')

/** Null while any question has no answer. */
export function answersTo(
  questions: readonly PromptQuestion[],
  replies: readonly Reply[],
): Record<string, string> | null {
  const answers = questions.map(
    (question, index) => [question.question, answerOf(replies[index] ?? NO_REPLY, question)] as const,
  )
  return answers.every(([, answer]) => answer) ? Object.fromEntries(answers) : null
}

/** Whatever the founder writes to an agent answers all that it asks, so what they had picked on its cards goes along. */
export function useWithPicked(prompts: readonly RunPrompt[] = []) {
  const keyOf = useOwnKey(drafts.name)
  return async <Taken>(words: string, deliver: (words: string) => Promise<Taken>): Promise<Taken> => {
    const asked = prompts.filter(({ questions }) => questions.length > 0)
    const cards = asked.map(prompt => ({ prompt, draft: openDraft(drafts, keyOf(draftId(prompt))) }))
    const picked = cards.flatMap(({ prompt, draft }) =>
      prompt.questions.flatMap((question, index) => {
        const answer = answerOf(draft.value?.replies?.[index] ?? NO_REPLY, question)
        return answer ? answeredQuestion(question.question, answer) : []
      }),
    )
    const taken = await deliver([...picked, words].join('\n\n'))
    for (const { draft } of cards) draft.clear()
    for (const prompt of prompts) {
      if (prompt.kind !== 'permission') continue
      const draft = openDraft(drafts, keyOf(draftId(prompt)))
      draft.write({ ...draft.value, wroteInstead: true })
    }
    return taken
  }
}
