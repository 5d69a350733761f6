import { chosen, POSTURE_QUESTIONS, type Posture } from '@quorvane/operating-contracts'
import { roomOf } from '../../conversations/room.ts'
import { type OperatingSlug, SLUGS } from '../../operating-documents/baseline/baseline.ts'
import { inForce } from '../../operating-documents/copies.ts'
import { chosenPosture } from '../../operating-documents/posture.ts'
import { ownerOf } from '../../store/owned.ts'
import type { Store } from '../../store/store.ts'
import type { GivenSource } from './given-source.ts'

/** How the founder wants things weighed, and the guidance in force for this kind of work. */
export const operatingDocuments: GivenSource = (store, { workspace_id: workspaceId, kind: room }) => {
  const { documents, texts } = guidanceOf(
    store,
    workspaceId,
    SLUGS.filter(slug => roomOf(room).guidance.includes(slug)),
  )
  if (!texts.length) return null
  return {
    text: ['# Operating documents\nHow the founder wants work done here.', ...texts].join('\n\n'),
    sources: documents.map(({ kind, slug, title, revision }) => ({
      kind: kind === 'skill' ? 'operating_skill' : 'operating_rule',
      ref:
        kind === 'skill'
          ? `skill:${slug}/${revision || 'baseline'}`
          : `operating:${slug}@${revision || 'baseline'}`,
      includedWhy: title,
      state: 'current',
    })),
  }
}

/** What a company follows of these documents, after the founder's choices. */
export function guidanceOf(store: Store, workspaceId: string, slugs: readonly OperatingSlug[]) {
  const company = { accountId: ownerOf(store, workspaceId), workspaceId }
  const posture = chosenPosture(store, company)
  const documents = slugs
    .map(slug => inForce(store, company, slug))
    .filter(
      ({ archived, kind, slug }) => !archived && !(kind === 'skill' && posture.skillsOff.includes(slug)),
    )
  const texts = documents.map(({ title, slug, content }) => `## ${title} (${slug})\n${content.trim()}`)
  return { documents, texts: [choicesIn(posture), ...texts].filter(Boolean) }
}

/** What the founder chose for all agents, as they are told of it. */
export const choicesIn = (posture: Posture) =>
  POSTURE_QUESTIONS.flatMap(question => chosen(posture, question)?.means ?? [])
    .map(means => `- ${means}`)
    .join('\n')
