// Content programmes: one format of video, produced again and again on the clock, and what its posts taught.
import { z } from 'zod'

const made = z.string().min(1).max(200).meta({ record: [] })
const words = (most: number) => z.string().trim().max(most)
const written = (most: number, fault: string) => words(most).min(1, fault)

/** How videos of one kind are built, and what they must hold to. */
export const contentFormat = z.object({
  title: written(160, 'Name the format.'),
  structure: written(10_000, 'Say how a video of this format is built.'),
  brandDirection: words(10_000),
  referenceMediaIds: z.array(z.string().meta({ record: ['media.id'] })).max(20),
  tags: z.array(words(100)).max(50),
  criteria: z
    .array(
      z.object({ id: made, description: written(1000, 'Say what must pass review.'), blocking: z.boolean() }),
    )
    .min(1)
    .max(20),
})
export type ContentFormatDocument = z.output<typeof contentFormat> & { archived: boolean }

const PROGRAM_STATES = ['draft', 'active', 'paused', 'ended'] as const
export type ContentProgramState = (typeof PROGRAM_STATES)[number]

/** What the founder edits. */
export const contentProgram = z.object({
  title: written(160, 'Name the program.'),
  audience: written(4000, 'Say who should watch.'),
  offer: written(2000, 'Say what viewers should do next.'),
  objective: written(4000, 'Say what the video should explain.'),
  formatIds: z
    .array(z.string().meta({ record: ['content_formats.id'] }))
    .min(1, 'Choose a format.')
    .max(10),
  /** In the order in which they are produced. */
  topics: z.array(written(2000, 'Leave no topic empty.')).max(500),
  destinations: z
    .array(
      z.object({
        // Where it was published once may be gone by now.
        connectionId: z.string().meta({ record: ['connections.id'] }),
        accountId: made,
        platform: z.string().max(40),
      }),
    )
    .max(20),
  cronExpression: words(200).meta({ examples: ['0 9 * * 1'] }),
  measurementQuestion: written(2000, 'Say what will tell that the format worked.'),
  /** The initiative that its videos and posts belong to. */
  missionId: z
    .string()
    .meta({ record: ['conversations.id'] })
    .nullish(),
})
export type ContentProgramDocument = z.output<typeof contentProgram> & {
  revision: number
  /** The founder's own, in which the cadence runs. */
  timezone: string
  state: ContentProgramState
}

/** The topic that is produced next; after the last one the first comes again. */
export const heldTopic = (topics: readonly string[], cursor: number): string | null =>
  topics[cursor % topics.length] ?? null

/** Those that were filmed since the series last began with its first one. */
export const filmedTopics = (topics: readonly string[], cursor: number): string[] =>
  topics.slice(0, cursor && (cursor % topics.length || topics.length))

export const LESSON_DECISIONS = {
  collect_more: 'Collect more evidence',
  repeat: 'Repeat this approach',
  revise: 'Revise the approach',
  stop: 'Stop this approach',
} as const
export type LessonDecision = keyof typeof LESSON_DECISIONS

export const MOST_EVIDENCE = 30

/** What readings suggest for coming briefs; it counts once the founder accepts it. */
export const contentDecision = z.object({
  version: z.literal(1),
  title: written(160, 'Name the lesson.'),
  programId: z.string().meta({ record: ['content_programs.id'] }),
  programVersionId: made,
  decision: z.enum(Object.keys(LESSON_DECISIONS) as [LessonDecision, ...LessonDecision[]]),
  evidenceIds: z
    .array(z.string().max(400).meta({ record: [] }))
    .min(1, 'Cite at least one reading.')
    .max(MOST_EVIDENCE, `A lesson can cite at most ${MOST_EVIDENCE} readings.`),
  rationale: written(8000, 'Say what the readings suggest.'),
  limitations: z.array(words(2000)).max(50),
  status: z.literal('proposed'),
})
export type ContentDecisionDocument = Omit<z.output<typeof contentDecision>, 'status'> & {
  revision: number
  status: 'proposed' | 'accepted' | 'rejected'
}
