import { randomUUID } from 'node:crypto'
import type { Services } from '../context.ts'
import type { Founder } from '../sample/sample-founder.ts'

/** A programme of one format, with its first run and a lesson that waits. */
export async function fillPrograms(
  { store }: Services,
  founder: Founder,
  { workspaceSlug, workspaceId }: { workspaceSlug: string; workspaceId: string },
  marker: string,
) {
  const { id: formatId } = await founder.saveContentFormat({
    workspaceSlug,
    document: {
      title: marker,
      structure: marker,
      brandDirection: marker,
      referenceMediaIds: [],
      tags: [marker],
      criteria: [{ id: 'main-message', description: marker, blocking: true }],
    },
  })
  const { id: programId, versionId } = await founder.saveContentProgram({
    workspaceSlug,
    document: {
      title: marker,
      audience: marker,
      offer: marker,
      objective: marker,
      formatIds: [formatId],
      topics: [marker],
      destinations: [],
      cronExpression: '0 9 * * 1',
      measurementQuestion: marker,
    },
  })
  const run = store.get<{ id: string }>('SELECT id FROM creative_runs WHERE workspace_id = ?', workspaceId)!
  const of = { workspace_id: workspaceId, program_id: programId, created_at: store.now().toISOString() }
  store.write(() => {
    store.insert('program_slots', { ...of, run_id: run.id, version_id: versionId, refusal: marker })
    store.insert('content_decisions', {
      ...of,
      id: randomUUID(),
      revision: 1,
      status: 'proposed',
      document: JSON.stringify({ title: marker }),
    })
  })
}
