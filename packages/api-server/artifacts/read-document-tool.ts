import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { GO_ON, wholeOrPart } from '../host-tools/list-parts.ts'
import { pageFrom } from '../host-tools/pages.ts'
import { SNAPSHOT, snapshotOf } from '../insights/insight-snapshot.ts'
import { toldSnapshot } from '../insights/told-readings.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { approvedFor } from '../work/approved-plan.ts'
import { findDocuments } from './find-documents.ts'
import type { ArtifactRow } from './save-artifact.ts'

const MOST = 100

export const readDocument = agentTool({
  name: 'read_document',
  description:
    'Read a document of the company by its artifactId, or find one: without it the company’s documents are listed, the last changed first. A Build reads the plan of its initiative as the founder approved it.',
  readOnly: true,
  input: z.object({
    artifactId: idOf('artifacts').optional(),
    search: z
      .string()
      .trim()
      .max(200)
      .default('')
      .describe('Lists only documents with this word or phrase in their title or text.'),
    after: idOf('artifacts').optional().describe(GO_ON),
  }),
  run({ services: { store }, conversation }, { artifactId, search, after, offset }) {
    if (!artifactId) {
      const found = new Set(findDocuments(store, conversation, search).map(one => one.artifactId))
      return wholeOrPart(findDocuments(store, conversation), {
        idOf: one => one.artifactId,
        after,
        fits: one => found.has(one.artifactId),
        most: MOST,
      })
    }
    const approved = approvedFor(store, conversation, artifactId)
    const document = store.get<
      Pick<ArtifactRow, 'id' | 'created_at' | 'title' | 'type'> & {
        versionId: string
        content: string
        updatedAt: string
      }
    >(
      `SELECT a.id, a.created_at, a.title, a.type, v.id AS versionId, v.content, v.created_at AS updatedAt FROM artifacts a
         JOIN artifact_versions v ON v.id = ifnull(?, a.version_id) WHERE a.id = ? AND a.workspace_id = ?`,
      approved?.versionId ?? null,
      artifactId,
      conversation.workspace_id,
    )
    if (!document) throw notFound('document')
    const { title, updatedAt } = document
    const content = document.type === SNAPSHOT ? toldSnapshot(snapshotOf(document)) : document.content
    const page = pageFrom(content, offset)
    // Nobody writes the whole anew who read a part of it. Without any version, an agent would go on from its own last save.
    const versionId = page.nextOffset ? 'comes with the last page' : document.versionId
    return { title, versionId, updatedAt, ...page }
  },
})
