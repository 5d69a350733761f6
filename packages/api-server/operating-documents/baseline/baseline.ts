// The guidance that every company starts with. A founder's copy takes the place of one of these; a slug, once
// released, stays, since copies are found by it.
import type { ConversationKind } from '../../conversations/rooms.ts'
import { buildRules, reviewYourChange } from './building.ts'
import { automationRules, decisionRules, planningRules } from './running.ts'
import { researchQuestion, writeForCustomers } from './writing.ts'

export interface Baseline {
  kind: 'rules' | 'skill'
  title: string
  lanes: ConversationKind[]
  content: string
}

const everywhere: ConversationKind[] = [
  'initiative',
  'growth',
  'discussion',
  'build',
  'automation',
  'observation',
]
const thinking: ConversationKind[] = ['initiative', 'growth', 'discussion']

export const BASELINE = {
  'decision-rules': { kind: 'rules', title: 'Decisions', lanes: everywhere, content: decisionRules },
  'planning-rules': {
    kind: 'rules',
    title: 'Planning',
    lanes: ['initiative', 'growth'],
    content: planningRules,
  },
  'build-rules': { kind: 'rules', title: 'Building', lanes: ['build'], content: buildRules },
  'automation-rules': {
    kind: 'rules',
    title: 'Automations',
    lanes: ['automation'],
    content: automationRules,
  },
  'review-your-change': {
    kind: 'skill',
    title: 'Review your own change',
    lanes: ['build'],
    content: reviewYourChange,
  },
  'research-a-question': {
    kind: 'skill',
    title: 'Research a question',
    lanes: thinking,
    content: researchQuestion,
  },
  'write-for-customers': {
    kind: 'skill',
    title: 'Write for customers',
    lanes: [...thinking, 'automation'],
    content: writeForCustomers,
  },
} satisfies Record<string, Baseline>

export type OperatingSlug = keyof typeof BASELINE
export const SLUGS = Object.keys(BASELINE) as OperatingSlug[]
export const baselineOf = (slug: OperatingSlug): Baseline => BASELINE[slug]
