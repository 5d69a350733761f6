import { type AdDraft, emptySalesLead } from '@quorvane/operating-contracts'
import type { InboxKind } from '../../inbox/records.ts'
import type { ContentProgram } from '../../programs/records.ts'
import { finishProduction } from '../../sample/finish-production.ts'
import type { Company, Requests } from './company.ts'
import { production } from './films.ts'

async function connected({ founder, own, keys }: Company) {
  await founder.saveZernioConnection(keys.zernio)
  const { connectionId, profileId } = await founder.listSocialAccounts(own)
  const place = { ...own, connectionId: connectionId! }
  // Companies that are gone left theirs, so there is something to choose.
  if (!profileId) await founder.setSocialProfile({ ...place, profileId: 'harbour' })
  return place
}

async function ad(company: Company) {
  const { founder, own } = company
  await connected(company)
  const { revision: expectedRevision } = await founder.getAdCeiling(own)
  await founder.setAdCeiling({ ...own, input: { amountCents: 100_000, currency: 'EUR', expectedRevision } })
  const draft = {
    op: 'launch',
    accountId: 'li',
    adAccountId: 'card',
    headline: 'Berths by phone?',
    body: 'Not any more.',
    linkUrl: 'https://havn.example/',
    callToAction: 'SIGN_UP',
    mediaId: await company.picture(),
    dailyBudgetCents: 1000,
    endsAt: new Date(Date.now() + 5 * 86_400_000).toISOString(),
    audience: { kind: 'reach', countries: ['SE'], ageMin: 18, ageMax: 65 },
    missionId: null,
  } satisfies AdDraft
  return { ...own, input: { draft, requestKey: crypto.randomUUID() } }
}

async function thread(company: Company, kind: InboxKind) {
  const { founder, own } = company
  await connected(company)
  const { items } = await founder.listInbox(own)
  const { threadId } = items.find(item => item.kind === kind)!
  const { thread: read } = await founder.getInboxThread({ ...own, thread: { threadId } })
  return { threadId, written: { threadId, text: 'Yes.', target: null, expectedRevision: read.draftRevision } }
}

async function postDraft(company: Company, mediaIds: string[] = []) {
  const { connectionId, ...own } = await connected(company)
  const draft = {
    connectionId,
    missionId: null,
    text: 'The season opens.',
    media: mediaIds.map(mediaId => ({ mediaId })),
    destinations: [{ accountId: 'li', caption: null, settings: {} }],
    time: { kind: 'on_approval' } as const,
  }
  return { ...own, draft, requestKey: crypto.randomUUID() }
}

async function post(company: Company, mediaIds?: string[]) {
  const { founder, own } = company
  const answer = await founder.proposeSocialPost(await postDraft(company, mediaIds))
  if (answer.status === 'refused') throw new Error(JSON.stringify(answer.issues))
  const place = { ...own, postId: answer.postId }
  const read = () => founder.getSocialPost(place)
  return {
    postId: answer.postId,
    async seen() {
      return { ...place, expectedRevision: (await read()).revision }
    },
    async approve() {
      const { action } = await read()
      await company.approve(action!.id, action!.hash)
    },
  }
}

/** Its answer got lost, its time has passed, and only the founder can find out what became of it. */
async function lostPost(company: Company) {
  const { seen, approve } = await post(company)
  company.zernio.faults.push({ on: 'POST /v1/posts', does: 'dropped' })
  await approve()
  company.zernio.faults.length = 0
  company.passes(10)
  return { seen, settlement: { ...(await seen()), accountId: 'li', published: false } }
}

async function program(company: Company) {
  const { founder } = company
  const { connectionId, ...own } = await connected(company)
  const document = {
    title: 'Walkthrough',
    structure: 'Problem first.',
    brandDirection: '',
    referenceMediaIds: [],
    tags: [],
    criteria: [{ id: 'main-message', description: 'A berth is seen.', blocking: true }],
  }
  const { id: formatId } = await founder.saveContentFormat({ ...own, document })
  return founder.saveContentProgram({
    ...own,
    document: {
      title: 'Weekly',
      audience: 'Harbour masters',
      offer: 'Book a berth.',
      objective: 'How berths fill',
      formatIds: [formatId],
      topics: ['Depth'],
      destinations: [{ connectionId, accountId: 'li', platform: 'linkedin' }],
      cronExpression: '0 9 * * 1',
      measurementQuestion: 'Do they watch?',
    },
  })
}

/** A day after the film of its first run was posted. */
async function reading(company: Company, { id: program_id, versionId: version_id }: ContentProgram) {
  const { services, place } = company
  const { runId: run_id } = await production(company)
  const film = await company.picture()
  finishProduction(services.store, place.workspaceId, run_id, film)
  const { postId: post_id } = await post(company, [film])
  const of = { workspace_id: place.workspaceId, post_id }
  const at = services.store.now().toISOString()
  const metrics = JSON.stringify([{ name: 'views', value: 120 }])
  services.store.write(() => {
    services.store.insert('program_slots', { ...of, run_id, program_id, version_id, created_at: at })
    services.store.insert('post_readings', { ...of, account_id: 'li', day: 1, captured_at: at, metrics })
  })
  return `${post_id}/li/1`
}

async function lead({ founder, own, services }: Company) {
  const now = services.store.now().toISOString()
  const { id: recordId } = await founder.saveSalesRecord({
    ...own,
    document: {
      ...emptySalesLead(now),
      title: 'Ada',
      email: 'ada@example.com',
      handles: [{ platform: 'x', handle: 'ada' }],
      activities: [
        { id: 'letter', kind: 'draft' as const, subject: 'Berths', text: 'Shall I show you?', at: now },
      ],
    },
  })
  return { recordId, expectedRevision: 1 }
}

export const ofNetworks: Requests = {
  saveZernioConnection: async ({ keys }) => keys.zernio,
  async checkZernioConnection(company) {
    await connected(company)
    return company.place
  },
  async startSocialConnect(company) {
    return { ...(await connected(company)), platform: 'linkedin' }
  },
  async setSocialProfile(company) {
    return { ...(await connected(company)), profileId: 'harbour' }
  },
  refreshSocialAccounts: connected,
  proposeAd: ad,
  async pauseAd(company) {
    const { founder, own } = company
    await founder.proposeAd(await ad(company))
    const [row] = await founder.listDecisionQueue(own)
    if (row?.kind === 'action') await company.approve(row.id, row.actionHash)
    return { ...own, input: { providerAdId: company.zernio.ads.ads.at(-1)!._id } }
  },
  async saveInboxDraft(company) {
    return { ...company.own, input: (await thread(company, 'conversation')).written }
  },
  async sendInboxReply(company) {
    return { ...company.own, input: (await thread(company, 'conversation')).written }
  },
  async sendInboxPrivateReply(company) {
    const { threadId } = await thread(company, 'comments')
    return { ...company.own, input: { threadId, commentId: 'c1', text: 'Call us.' } }
  },
  async discardInboxReply(company) {
    const { threadId, written } = await thread(company, 'conversation')
    company.zernio.faults.push({ on: 'POST /v1/inbox/conversations', does: 'dropped' })
    await company.founder.sendInboxReply({ ...company.own, input: written })
    company.zernio.faults.length = 0
    return { ...company.own, input: { threadId } }
  },
  async hideInboxComment(company) {
    const { threadId } = await thread(company, 'comments')
    return { ...company.own, input: { threadId, commentId: 'c1' } }
  },
  proposeSocialPost: company => postDraft(company),
  async cancelSocialPost(company) {
    return (await post(company)).seen()
  },
  settleSocialPost: async company => (await lostPost(company)).settlement,
  async retrySocialPost(company) {
    const { seen, settlement } = await lostPost(company)
    await company.founder.settleSocialPost(settlement)
    return seen()
  },
  async setContentProgramState(company) {
    const { id: programId, document } = await program(company)
    return { ...company.own, programId, expectedRevision: document.revision, state: 'active' }
  },
  async proposeFounderContentDecision(company) {
    const made = await program(company)
    const decision = {
      version: 1 as const,
      title: 'Show the berth first',
      programId: made.id,
      programVersionId: made.versionId,
      decision: 'collect_more' as const,
      evidenceIds: [await reading(company, made)],
      rationale: 'They stayed.',
      limitations: [],
      status: 'proposed' as const,
    }
    return { ...company.own, decision }
  },
  saveSalesRecord: async ({ own }) => ({
    ...own,
    document: { ...emptySalesLead('2026-03-02T12:00:00Z'), title: 'Ada' },
  }),
  async moveSalesLead(company) {
    return { ...company.own, ...(await lead(company)), event: { type: 'move', stageId: 'contacted' } }
  },
  async sendSalesDraftEmail(company) {
    await company.founder.saveGmailConnection(company.keys.gmail)
    return { ...company.own, ...(await lead(company)), activityId: 'letter' }
  },
  async sendSalesDraftMessage(company) {
    await connected(company)
    return { ...company.own, input: { ...(await lead(company)), activityId: 'letter', platform: 'x' } }
  },
  async syncSalesReplies({ founder, own, keys }) {
    await founder.saveGmailConnection(keys.gmail)
    return own
  },
}
