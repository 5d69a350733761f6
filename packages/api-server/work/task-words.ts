// A task in words: for the founder who approves the plan, and for agents, who read the same with its ids.
import { type WorkDocument, type WorkRequirements, workRequirements } from '@quorvane/operating-contracts'
import { canonicalJson, sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'

type NameOf = (taskId: string) => string
type Wording =
  /** A text of its own, under this label. */
  | { label: string | null }
  /** Part of the one line of small facts. */
  | { fact: (task: WorkDocument, nameOf: NameOf, founder: string) => string | false }
  /** Its heading and its place among the others say it. */
  | 'seen'

const EXECUTOR = { build: 'a Build', initiative: 'the Initiative' }

/** Whatever a task asks for stands in the words that the founder approves: the compiler wants a new field here. */
const WORDING: Record<keyof WorkRequirements, Wording> = {
  title: 'seen',
  parentId: 'seen',
  description: { label: null },
  outcome: { label: 'Outcome' },
  acceptanceCriteria: { label: 'Acceptance criteria' },
  priority: { fact: ({ priority }) => `${priority} priority` },
  capability: { fact: ({ capability }) => capability },
  horizon: { fact: ({ horizon }) => horizon !== 'unscheduled' && horizon },
  executor: {
    fact: ({ executor }, _, founder) =>
      !!executor && `carried out by ${executor === 'founder' ? founder : EXECUTOR[executor]}`,
  },
  owner: { fact: ({ owner }) => !!owner && `owner ${owner}` },
  dependencyIds: {
    fact: ({ dependencyIds }, nameOf) =>
      !!dependencyIds.length && `after ${dependencyIds.map(nameOf).join(', ')}`,
  },
}

/** A list begins on a line of its own, or it isn't one. */
const labelled = (label: string, text: string) => `**${label}:**${text.includes('\n') ? '\n\n' : ' '}${text}`

/** Whoever reads it is “you”: agents would take the founder's tasks for their own. */
export function requirementsText(task: WorkDocument, nameOf: NameOf, founder = 'you'): string {
  const texts: string[] = []
  const facts: string[] = []
  for (const [field, wording] of Object.entries(WORDING)) {
    if (wording === 'seen') continue
    if ('fact' in wording) facts.push(wording.fact(task, nameOf, founder) || '')
    else {
      const text = task[field] as string
      texts.push(text && wording.label ? labelled(wording.label, text) : text)
    }
  }
  return [...texts, `*${facts.filter(Boolean).join(' · ')}*`].filter(Boolean).join('\n\n')
}

/** A task among all of the company, by the way to it: two called “Tests” are “API › Tests” and “Screens › Tests”. */
export const taskNames =
  (store: Store): NameOf =>
  id =>
    store
      .all<{ title: string }>(
        `WITH RECURSIVE above (id, depth) AS (SELECT ?, 0
           UNION SELECT t.parent_id, depth + 1 FROM work_items t JOIN above USING (id))
         SELECT t.document ->> 'title' AS title FROM above JOIN work_items t USING (id) ORDER BY depth DESC`,
        id,
      )
      .map(({ title }) => title)
      .join(' › ') || 'a task that is gone'

/**
 * Names the words that stand in a task, however far its work is: whoever writes over them says by it which they have
 * read.
 */
export const versionOf = (task: WorkDocument) =>
  sha256(
    canonicalJson({
      ...workRequirements.parse(task),
      completionSummary: task.completionSummary,
      deviationNote: task.deviationNote ?? '',
    }),
  ).slice(0, 16)
