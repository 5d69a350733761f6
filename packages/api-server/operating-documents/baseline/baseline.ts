// The guidance that every company starts with. A founder's copy takes the place of one of these; a slug, once
// released, stays, since copies are found by it.
import { buildRules, reviewYourChange } from './building.ts'
import { automationRules, decisionRules, planningRules } from './running.ts'
import { researchQuestion, writeForCustomers } from './writing.ts'

export interface Baseline {
  kind: 'rules' | 'skill'
  title: string
  content: string
}

const BASELINE = {
  'decision-rules': { kind: 'rules', title: 'Decisions', content: decisionRules },
  'planning-rules': {
    kind: 'rules',
    title: 'Planning',
    content: planningRules,
  },
  'build-rules': { kind: 'rules', title: 'Building', content: buildRules },
  'automation-rules': {
    kind: 'rules',
    title: 'Automations',
    content: automationRules,
  },
  'review-your-change': {
    kind: 'skill',
    title: 'Review your own change',
    content: reviewYourChange,
  },
  'research-a-question': {
    kind: 'skill',
    title: 'Research a question',
    content: researchQuestion,
  },
  'write-for-customers': {
    kind: 'skill',
    title: 'Write for customers',
    content: writeForCustomers,
  },
} satisfies Record<string, Baseline>

export type OperatingSlug = keyof typeof BASELINE
export const SLUGS = Object.keys(BASELINE) as OperatingSlug[]
export const baselineOf = (slug: OperatingSlug): Baseline => BASELINE[slug]
