import type { InitiativeContextPacket } from '../../reference-context/initiative-packet.ts'
import { type AuthorStep, scriptedAuthor } from '../../turns/testing/author.ts'
import { openStudio } from '../../turns/testing/studio.ts'
import { sha256 } from '../../workspace/files/hashed.ts'
import { runStudioJob, type StudioDelivery, type StudioJobContext } from '../run-studio-job.ts'

const MISSION = 'b7e6ee3c-3e51-4c3c-9d0e-6f1f7f0f4a11'

export function packet(
  files: Record<string, string>,
  workspaceContext = 'We sell tea.',
): InitiativeContextPacket {
  return {
    missionId: MISSION,
    packetHash: sha256(JSON.stringify([files, workspaceContext])),
    workspaceContext,
    files: Object.entries(files).map(([path, content]) => ({ path, content, sha256: sha256(content) })),
    sourceOrigin: null,
    sourcePaths: Object.keys(files),
  }
}

export const TEA = { files: { 'screens/Tea.tsx': 'export default () => <h1>Tea</h1>' } }

export function studioWithAuthor(...steps: AuthorStep[]) {
  const { asked, runAuthor } = scriptedAuthor(...steps)
  return { ...openStudio({ runAuthor }), asked }
}

type Studio = ReturnType<typeof studioWithAuthor>

let jobs = 0

export async function run(
  { store, studio }: Studio,
  context: Partial<StudioJobContext> = {},
  deliver: (delivery: StudioDelivery) => Promise<void> = async () => {},
  signal = new AbortController().signal,
  jobId = `job-${++jobs}`,
) {
  const delivered: StudioDelivery[] = []
  const outcome = await runStudioJob(
    { jobId, workspaceSlug: 'acme' },
    { handlers: studio, store },
    {
      context: async () => ({ job: { title: 'Tea shop', prompt: 'Sell tea' }, previous: null, ...context }),
      async deliver(delivery) {
        delivered.push(delivery)
        await deliver(delivery)
      },
    },
    signal,
  )
  return { outcome, delivered }
}
