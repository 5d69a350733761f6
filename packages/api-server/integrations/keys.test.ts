// Services name the key in what they say of a failure. Nobody but them may see it.
import { randomUUID } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { keyFile } from '../own-server/key.ts'
import { calls } from '../sample/sample-agent.ts'
import { startFal } from '../testing/fal-stand-in.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'

let fal: Awaited<ReturnType<typeof startFal>>
let zernio: ZernioStandIn
let at: FounderAtWork
beforeAll(async () => {
  fal = await startFal({ key: 'fal-key:fal-secret' })
  zernio = await startZernio()
  at = await founderAtWork({ fal: fal.settings, zernioAddress: zernio.address })
})
afterAll(async () => {
  await at.close()
  await fal.close()
  await zernio.close()
})

it('shows the keys of outside services in no record, log, error, answer or agent’s view', async () => {
  const { founder, agent, workspace, services } = at
  const own = { workspaceSlug: workspace.slug }
  const seen: unknown[] = []
  const logs = (['log', 'warn', 'error'] as const).map(level =>
    vi.spyOn(console, level).mockImplementation((...said) => {
      seen.push(said.map(one => (one instanceof Error ? [String(one), one.stack, { ...one }] : one)))
    }),
  )
  const look = async (answer: Promise<unknown>) =>
    seen.push(await answer.catch((error: Error) => [error.message, error.stack, { ...error }]))

  await look(founder.saveFalConnection({ workspaceId: workspace.id, key: fal.state.key }))
  await look(founder.saveZernioConnection({ workspaceId: workspace.id, key: zernio.key }))
  const { connectionId } = await founder.listSocialAccounts(own)
  const draft = {
    connectionId: connectionId!,
    missionId: null,
    text: 'Ahoy',
    media: [],
    destinations: [{ accountId: 'li', caption: null, settings: {} }],
    time: { kind: 'on_approval' as const },
  }
  const request = {
    title: 'Dawn',
    prompt: 'Boats leave.',
    model: 'seedance-2.5',
    mode: 'text-to-video' as const,
    durationSeconds: 5,
    resolution: '720p' as const,
    aspectRatio: '9:16' as const,
    generateAudio: true,
    referenceMediaIds: [],
  }
  await founder.proposeSocialPost({ ...own, draft, requestKey: randomUUID() })
  await founder.proposeMediaGeneration({ ...own, request })

  zernio.faults.push({ on: '', does: 400, body: { error: `Bearer ${zernio.key} may not do this.` } })
  fal.faults.push({ on: '', does: 403, body: { detail: `The key ${fal.state.key} may not do this.` } })
  for (const row of await founder.listDecisionQueue(own))
    if (row.kind === 'action')
      await look(
        founder.decideAction({ actionId: row.id, decision: 'approve', expectedActionHash: row.actionHash }),
      )
  await look(founder.proposeSocialPost({ ...own, draft, requestKey: randomUUID() }))
  await look(founder.checkZernioConnection({ workspaceId: workspace.id }))
  await look(founder.checkFalConnection({ workspaceId: workspace.id }))
  await look(founder.listInbox(own))
  await look(founder.listAds({ ...own, input: { days: 28 } }))
  await look(founder.listSocialPosts(own))
  await look(founder.listCreativeLibrary(own))
  const { sessionId } = await founder.startMission({ ...own, objective: 'Tell boaters' })
  await look(agent.reports(sessionId, calls('read_social_posts', {})))
  for (const log of logs) log.mockRestore()

  const { folder } = services.store
  const files = (await readdir(folder)).filter(name => name.startsWith('records'))
  const records = await Promise.all(files.map(name => readFile(join(folder, name), 'latin1')))
  const shown = JSON.stringify(seen) + records.join()
  expect(shown).toContain('may not do this')
  for (const secret of [zernio.key, fal.state.key, 'fal-secret', await readFile(keyFile(folder), 'utf8')])
    expect(shown.includes(secret)).toBe(false)
})
