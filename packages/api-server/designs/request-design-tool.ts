import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { IS_REPLACED, nextPlace, replaceWaiting } from './design-job.ts'

export const requestDesign = agentTool({
  name: 'request_design',
  description:
    'Ask the design studio on the founder’s device to design screens. The result comes back into this conversation for the founder’s review. The designer sees neither this conversation nor the files attached to it: say in the prompt what it needs of them. They decide on one design at a time: ask in one request for all the screens that they should see now, since a newer request takes the place of every design that isn’t approved yet. Name previousJobId to go on from an earlier design, with what the founder changed there in the studio since. If they went back to an older version there, name the design that it was.',
  input: z.object({
    title: z.string().trim().min(1).max(300),
    prompt: z.string().min(1).max(100_000),
    referenceContext: z.string().max(100_000).optional(),
    previousJobId: idOf('design_jobs').optional(),
  }),
  run({ services: { store }, touch, conversation }, { title, prompt, referenceContext, previousJobId }) {
    const { id, workspace_id: workspaceId } = conversation
    const previous = previousJobId
      ? store.get('SELECT 1 FROM design_jobs WHERE id = ? AND mission_id = ?', previousJobId, id)
      : null
    if (previousJobId && !previous) throw notFound('design')
    replaceWaiting(store, touch, conversation)
    const replaced = store.get<{ title: string }>(
      `SELECT d.title FROM design_jobs d WHERE d.mission_id = ? AND d.id IS NOT ?
         AND d.status IN ('queued', 'running', 'review') AND NOT (${IS_REPLACED})`,
      id,
      previousJobId ?? null,
    )
    const jobId = randomUUID()
    const at = store.now().toISOString()
    store.insert('design_jobs', {
      id: jobId,
      workspace_id: workspaceId,
      mission_id: id,
      title,
      prompt,
      reference_context: referenceContext,
      previous_job_id: previousJobId,
      status: 'queued',
      asked: nextPlace(store),
      created_at: at,
      updated_at: at,
    })
    touch({ workspaceId, entity: 'mission', id })
    store.callDevices({ workspaceId, work: jobId })
    return {
      jobId,
      ...(replaced && {
        note: `It takes the place of “${replaced.title}”, which can’t be approved any more. If it was to show other screens that are still wanted, ask for them again together with these, or once the founder has approved this design.`,
      }),
    }
  },
})
