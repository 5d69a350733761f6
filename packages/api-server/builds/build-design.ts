// The approved design that a Build works against. It keeps the one that it began with.
import { conversationById } from '../conversations/conversation.ts'
import { addLink, linksOf } from '../conversations/links.ts'
import { approvedDesigns, type DesignResult } from '../designs/design-job.ts'
import type { Store, Touch } from '../store/store.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { IS_OPEN } from './build-status.ts'
import { BUILDS } from './own-record.ts'

/** Its document, under the id by which the application opens it. */
export const designOf = (store: Store, buildId: string) =>
  linksOf(store, buildId).find(link => link.kind === 'design')

/** Of several, the one that its brief names by id, else the newest. */
export function chooseDesign(store: Store, buildId: string) {
  const build = conversationById(store, buildId)
  if (!build.initiative_id) return
  const designs = approvedDesigns(store, build.initiative_id)
  const design = designs.find(({ id }) => build.objective.includes(id)) ?? designs[0]
  if (!design) return
  const { artifactId } = JSON.parse(design.result!) as DesignResult
  store.run(`DELETE FROM links WHERE conversation_id = ? AND kind = 'design'`, buildId)
  addLink(store, build, {
    kind: 'design',
    ref: artifactId,
    title: design.title,
    metadata: { designId: design.id },
  })
}

/** Builds that have not begun, or began without any, take up what the founder has approved now. */
export function takeUpDesign(store: Store, touch: Touch, initiativeId: string) {
  const builds = store.all<{ id: string }>(
    `SELECT b.id FROM ${BUILDS} WHERE b.initiative_id = ? AND ${IS_OPEN}
       AND NOT (EXISTS (SELECT 1 FROM runs r WHERE r.conversation_id = b.id)
         AND EXISTS (SELECT 1 FROM links l WHERE l.conversation_id = b.id AND l.kind = 'design'))`,
    initiativeId,
  )
  for (const { id } of builds) {
    chooseDesign(store, id)
    touchConversation(store, touch, conversationById(store, id))
  }
}

export const designSituation: GivenSource = (store, { id }) => {
  const design = designOf(store, id)
  if (!design) return null
  return {
    text: `# The design to build against
The founder approved “${design.title}” (design ${design.metadata.designId}). See its screens and read its source with read_design before you build what it shows, and compare your result with it. Its source is a prototype: take over how it looks and behaves, in the ways of the product's own code.`,
    sources: [
      {
        kind: 'design',
        ref: `design:${design.metadata.designId}`,
        includedWhy: `Approved design: ${design.title}`,
        state: 'current',
      },
    ],
  }
}
