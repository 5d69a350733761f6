// The approved design that a Build works against. It keeps the one that it began with, and of several none is guessed.
import { conversationById } from '../conversations/conversation.ts'
import { addLink, linksOf } from '../conversations/links.ts'
import {
  aboutDesign,
  approvedDesigns,
  type DesignResult,
  goesOnFrom,
  jobById,
  type ListedDesign,
} from '../designs/design-job.ts'
import type { Store, Touch } from '../store/store.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { IS_OPEN } from './build-status.ts'
import { BUILDS } from './own-record.ts'

const linkedDesign = (store: Store, buildId: string) =>
  linksOf(store, buildId).find(link => link.kind === 'design')

/**
 * The one that its proposal named, or else the only one; as last corrected. Which of them a text means is for its agent to
 * read.
 */
function fittingDesign(store: Store, buildId: string, namedId?: string) {
  const { initiative_id } = conversationById(store, buildId)
  const designs = initiative_id ? approvedDesigns(store, initiative_id) : []
  // Newest first, so the first that goes on from a design is its latest correction.
  const latest = (one: ListedDesign) =>
    designs.find(later => later === one || goesOnFrom(store, later, one.id))!
  const named = designs.find(({ id }) => id === namedId)
  if (named) return latest(named)
  const standing = designs.filter(one => latest(one) === one)
  return standing.length === 1 ? standing[0] : undefined
}

/** Its document, under the id by which the application opens it. */
export function designOf(store: Store, buildId: string) {
  const link = linkedDesign(store, buildId)
  // Links that don't say whether it was named are from when the newest of several was taken on a guess.
  const isGuess = link && !('isNamed' in link.metadata) && !fittingDesign(store, buildId)
  return isGuess ? undefined : link
}

export function chooseDesign(store: Store, buildId: string, namedId?: string) {
  const known = linkedDesign(store, buildId)?.metadata
  if (known?.isNamed) namedId = known.designId as string
  store.run(`DELETE FROM links WHERE conversation_id = ? AND kind = 'design'`, buildId)
  const design = fittingDesign(store, buildId, namedId)
  if (!design) return
  addLink(store, conversationById(store, buildId), {
    kind: 'design',
    ref: (JSON.parse(design.result!) as DesignResult).artifactId,
    title: design.title,
    metadata: { designId: design.id, isNamed: !!namedId },
  })
}

/** Builds that have not begun, or go on without any, choose anew among what the founder has approved now. */
export function takeUpDesign(store: Store, touch: Touch, initiativeId: string) {
  const builds = store.all<{ id: string }>(
    `SELECT b.id FROM ${BUILDS} WHERE b.initiative_id = ?
       AND (NOT EXISTS (SELECT 1 FROM runs r WHERE r.conversation_id = b.id)
         OR ${IS_OPEN} AND NOT EXISTS (SELECT 1 FROM links l WHERE l.conversation_id = b.id AND l.kind = 'design'))`,
    initiativeId,
  )
  for (const { id } of builds) {
    chooseDesign(store, id)
    touchConversation(store, touch, conversationById(store, id))
  }
}

/**
 * A Build that is at work hears at once that its design was corrected, or that the one it went without is there; any other
 * is told with its next turn.
 */
export function tellOfDesign(store: Store, touch: Touch, designId: string) {
  const design = jobById(store, designId)
  const atWork = store.all<{ id: string }>(
    `SELECT b.id FROM ${BUILDS} WHERE b.initiative_id = ?
       AND EXISTS (SELECT 1 FROM runs r WHERE r.conversation_id = b.id AND r.finished_at IS NULL)`,
    design.mission_id,
  )
  for (const { id } of atWork) {
    const own = designOf(store, id)?.metadata.designId as string | undefined
    const isFirst = own === designId
    if (own && (isFirst || goesOnFrom(store, design, own)))
      tellAgent(store, touch, id, {
        what: isFirst ? 'Design approved' : 'Design corrected',
        about: aboutDesign(design),
        text: isFirst ? 'Go by it where it shows what this task builds.' : 'From now on, go by this one.',
      })
  }
}

const HOW_TO_USE = `See a design's screens and read its source with read_design before you build what it shows, and compare your result with it. Its source is a prototype: take over how it looks and behaves, in the ways of the product's own code.`

/** The only approved design may be another task's, while this one's own is still being drawn. */
const NOT_NAMED = `Nobody chose it for this Build: it was the only approved one. If it shows something else than this task, build nothing from it, and say which design is missing where the task needs one. `

const mention = ({ id, title }: ListedDesign) => `“${title}” (design ${id})`
const listed = (designs: ListedDesign[]) =>
  `Newest first; a later one may revise an earlier one.\n${designs.map(design => `- ${mention(design)}`).join('\n')}`

export const designSituation: GivenSource = (store, { id, initiative_id }) => {
  const designs = initiative_id ? approvedDesigns(store, initiative_id) : []
  if (!designs.length) return null
  const { designId, isNamed } = designOf(store, id)?.metadata ?? {}
  const own = designs.find(design => design.id === designId)
  const corrections = own ? designs.filter(later => goesOnFrom(store, later, own.id)) : []
  const others = designs.filter(design => design !== own && !corrections.includes(design))
  const paragraphs = own
    ? [
        `# The design to build against\nThe founder approved ${mention(own)}. ${isNamed ? '' : NOT_NAMED}${HOW_TO_USE}`,
        corrections[0] &&
          `Since this Build began, they approved its correction ${mention(corrections[0])}. From now on, go by that one.`,
        others.length &&
          `The initiative has other approved designs, which may be for other tasks. ${listed(others)}`,
      ]
    : [
        `# The approved designs of this initiative\nNone was chosen for this Build. Go by what its task and the founder say of them, or find out which show what it is about, if any; and say which you went by. ${HOW_TO_USE}`,
        listed(designs),
      ]
  return {
    text: paragraphs.filter(Boolean).join('\n\n'),
    sources: (own ? [own] : designs).map(design => ({
      kind: 'design',
      ref: `design:${design.id}`,
      includedWhy: `Approved design: ${design.title}`,
      state: 'current',
    })),
  }
}
