import { z } from 'zod'
import type { ApiFetch } from '../transport/api-fetch.ts'
import { type ClientRequestSettings, procedureRequest } from '../transport/client-request.ts'

// One odd field must not hide the other runs from whoever reads the report.
const optional = z.string().nullish().catch(null)
const text = z.string().catch('-')
const RUN = z.object({
  id: text,
  createdAt: text,
  provider: text,
  triggerSource: optional,
  status: text,
  exitReason: optional,
  finishedAt: optional,
  error: optional,
})
const ANSWER = z.object({ result: z.object({ data: z.array(RUN) }) })

export type RecentRun = z.infer<typeof RUN>

/** The workspace's last agent runs, or the sentence that says why they are missing from the report. */
export async function readRecentRuns(
  deps: { request: ClientRequestSettings; token(): string | null; fetch: ApiFetch },
  workspaceSlug: string | undefined,
): Promise<RecentRun[] | { error: string }> {
  const token = deps.token()
  if (!token || workspaceSlug === undefined) return { error: 'Sign in and open a workspace first.' }
  try {
    const answer = await deps.fetch(
      procedureRequest(deps.request, {
        name: 'listRecentRuns',
        token,
        timeoutMs: 10_000,
        input: { workspaceSlug },
      }),
    )
    if (!answer.ok) return { error: `The API answered ${answer.status}.` }
    const read = ANSWER.safeParse(await answer.json())
    return read.success ? read.data.result.data : { error: 'The API answered in an unexpected shape.' }
  } catch (error) {
    return { error: (error instanceof Error && error.message) || 'Could not reach the API.' }
  }
}
