// A founder whose company is connected to everything outside, with stand-ins that really answer.
import { harbourMedia } from '../../sample/harbour-clips.ts'
import { keepSampleFile } from '../../sample/keep-media.ts'
import { type Entry, sampleAgent } from '../../sample/sample-agent.ts'
import { MARINA_QUERY } from '../company-database.ts'
import { startCompanySystems } from '../company-tool-server.ts'
import { startFal } from '../fal-stand-in.ts'
import type { Caller } from '../fill-workspace.ts'
import { founderAtWork } from '../founder-at-work.ts'
import { greyPicture } from '../grey-picture.ts'
import { startLinear } from '../linear-stand-in.ts'
import { startMailbox } from '../mailbox/stand-in.ts'
import { startPosthog } from '../posthog-stand-in.ts'
import { startSupportDesk } from '../support-tool-server.ts'
import { fillNetworks } from '../zernio/fill-networks.ts'
import { startZernio } from '../zernio/stand-in.ts'

/** Makes what a procedure needs, in the state that it needs, and tells what to ask for. */
export type Requests = {
  [Name in keyof Caller]?: (company: Company) => Promise<Parameters<Caller[Name]>[0]>
}

const MAILBOX = { email: 'ada@harbour.example', password: 'abcd' }

export async function startCompanies() {
  const [zernio, fal, linear, posthog, desk, mailbox, systems] = await Promise.all([
    startZernio(),
    startFal(),
    startLinear('lin_api_key'),
    startPosthog(['opened']),
    startSupportDesk(),
    startMailbox({ own: MAILBOX.email, password: MAILBOX.password }),
    startCompanySystems(),
  ])
  fillNetworks(zernio)
  linear.state.issues.push({ id: 'berths', title: 'Show free berths', team: 'harbour' })
  let ahead = 0
  const work = await founderAtWork({
    now: () => new Date(Date.now() + ahead),
    runnerGraceMs: 60_000,
    clocks: false,
    zernioAddress: zernio.address,
    fal: fal.settings,
    linearAddress: linear.address,
    gmail: mailbox.gmail,
  })
  const { founder, services } = work
  const agent = sampleAgent(founder)

  /** A workspace of its own, so that no request finds what another one left. */
  async function found() {
    const { id: workspaceId, slug: workspaceSlug } = await founder.createWorkspace({
      name: 'Harbour',
      timezone: 'UTC',
    })
    const [own, place] = [{ workspaceSlug }, { workspaceId }]
    return {
      founder,
      services,
      own,
      place,
      agent,
      zernio,
      desk,
      /** What to connect each service with. */
      keys: {
        zernio: { ...place, key: zernio.key },
        fal: { ...place, key: fal.state.key },
        linear: { ...place, key: linear.state.key },
        posthog: { ...place, host: posthog.address, projectId: 7, key: posthog.state.key },
        gmail: { ...place, ...MAILBOX },
        tools: { ...place, url: systems.toolServer.url, token: systems.toolServer.token },
        desk: { ...place, url: desk.url, token: desk.token },
        database: { ...place, label: 'Harbour', address: systems.database.address },
      },
      statement: MARINA_QUERY,
      async initiative(...entries: Entry[]) {
        const { sessionId } = await founder.startMission({ ...own, objective: 'Fill the berths' })
        return { sessionId, answers: entries.length ? await agent.reports(sessionId, ...entries) : [] }
      },
      async upload(film?: Uint8Array) {
        const bytes = film ?? (await greyPicture())
        const { key, mimeType } = await keepSampleFile(services.store, workspaceId, bytes)
        return { ...own, title: 'Pier', storageKey: key, mimeType }
      },
      async picture() {
        return (await founder.uploadMedia(await this.upload())).id
      },
      async film() {
        const [clip] = await harbourMedia()
        return (await founder.uploadMedia(await this.upload(clip!.bytes))).id
      },
      passes(minutes: number) {
        ahead += minutes * 60_000
      },
      async approve(actionId: string, expectedActionHash: string) {
        await founder.decideAction({ actionId, expectedActionHash, decision: 'approve' })
      },
    }
  }
  return {
    services,
    founder,
    found,
    close: async () => {
      await work.close()
      const all = [zernio, fal, linear, posthog, desk, mailbox, systems]
      await Promise.all(all.map(one => one.close()))
    },
  }
}
export type Company = Awaited<ReturnType<Awaited<ReturnType<typeof startCompanies>>['found']>>
