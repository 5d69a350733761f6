// How the founder wants agents to weigh things. One table serves the settings page and what agents are told.
import { z } from 'zod'

interface Choice {
  value: string
  label: string
  /** Said to agents. */
  means: string
}

export interface PostureQuestion {
  id: 'stage' | 'riskTolerance' | 'teamSize' | 'deploymentPath'
  label: string
  note: string
  choices: readonly Choice[]
}

export const POSTURE_QUESTIONS: readonly PostureQuestion[] = [
  {
    id: 'stage',
    label: 'Stage of the company',
    note: 'What a piece of work is worth doing for.',
    choices: [
      {
        value: 'idea',
        label: 'Finding the idea',
        means: 'It looks for an idea that people want: learn cheaply, build little.',
      },
      {
        value: 'launch',
        label: 'First customers',
        means: 'It wins its first customers: prefer what they notice this week.',
      },
      {
        value: 'growth',
        label: 'Growing',
        means: 'It grows: protect what works while you extend it.',
      },
      {
        value: 'mature',
        label: 'Established',
        means: 'It is established: customers rely on it, so steadiness comes before speed.',
      },
    ],
  },
  {
    id: 'riskTolerance',
    label: 'Risk',
    note: 'What agents do when something is uncertain. Nothing reaches outside without your approval.',
    choices: [
      {
        value: 'careful',
        label: 'Careful',
        means: 'The founder is careful: choose what can be undone, and ask before you assume.',
      },
      {
        value: 'balanced',
        label: 'Balanced',
        means: 'The founder takes small risks: decide small things yourself, ask about large ones.',
      },
      {
        value: 'bold',
        label: 'Bold',
        means: 'The founder takes risks for speed: decide, go on, and say what you assumed.',
      },
    ],
  },
  {
    id: 'teamSize',
    label: 'People',
    note: 'For whom plans and handovers are written.',
    choices: [
      { value: 'one', label: 'Only me', means: 'The founder works alone: keep upkeep close to nothing.' },
      {
        value: 'few',
        label: '2 to 5',
        means: 'Two to five people work here: write down what the others need to know.',
      },
      {
        value: 'many',
        label: '6 or more',
        means: 'Six or more people work here: keep to their conventions and name who is affected.',
      },
    ],
  },
  {
    id: 'deploymentPath',
    label: 'How code goes live',
    note: 'How Builds hand over what they finished.',
    choices: [
      {
        value: 'review',
        label: 'Pull request',
        means: 'Code goes live by a reviewed pull request: finish on a branch that is ready for review.',
      },
      {
        value: 'main',
        label: 'Main branch',
        means: 'What lands on the main branch goes live: leave it working after every commit.',
      },
      {
        value: 'manual',
        label: 'By hand',
        means: 'The founder deploys by hand: end with the exact steps.',
      },
    ],
  },
]

/** How full an agent's context may grow before the tool sums up what came before, in tokens. */
export const COMPACTION_SIZES = [
  { value: 'small', label: 'Short', tokens: 120_000 },
  { value: 'usual', label: 'As usual', tokens: null },
  { value: 'large', label: 'Long', tokens: 400_000 },
] as const

export const compactionSize = (posture: Posture) =>
  COMPACTION_SIZES.find(({ value }) => value === posture.compactionSize) ?? COMPACTION_SIZES[1]

const choice = z.string().optional().catch(undefined)

/** Lenient, since earlier versions may have written it: what can't be read counts as not chosen. */
export const postureSchema = z.looseObject({
  stage: choice,
  riskTolerance: choice,
  teamSize: choice,
  deploymentPath: choice,
  compactionSize: choice,
  /** Slugs of the skills that agents are not given. */
  skillsOff: z.array(z.string()).catch([]),
})
export type Posture = z.output<typeof postureSchema>

export const chosen = (posture: Posture, { id, choices }: PostureQuestion) =>
  choices.find(({ value }) => value === posture[id])
