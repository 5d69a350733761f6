// What a company's programs send back when a lead was written to, each with the head that its maker gives it. Some of it
// holds what a person wrote there.
import { emptySalesLead, type SalesLead } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { type Mailbox, startMailbox, type Written } from '../testing/mailbox/stand-in.ts'

const ADA = 'ada@harbour.example'
const clock = { now: new Date('2026-03-10T12:00:00Z') }
let mailbox: Mailbox
let at: FounderAtWork

beforeAll(async () => {
  mailbox = await startMailbox({ own: ADA, now: () => clock.now })
  at = await founderAtWork({ now: () => clock.now, clocks: false, gmail: mailbox.gmail })
  await at.founder.saveGmailConnection({ workspaceId: at.workspace.id, email: ADA, password: 'abcd' })
})
afterAll(async () => {
  await at.close()
  await mailbox.close()
})

const SECONDS = 1 / 60
const desk = ['Auto-Submitted: auto-generated', 'X-Auto-Response-Suppress: All']
const absence = (subject: string): Partial<Written> => ({ head: desk, subject: `${subject}: Berths` })
const report = (type: string) => ({
  source: `Content-Type: multipart/report; report-type=${type}; boundary=b\r\n\r\n--b\r\nContent-Type: text/plain\r\n\r\nReport\r\n--b--`,
})

interface Arrival extends Partial<Written> {
  /** Minutes after our letter. */
  after?: number
  isNew?: true
}

const LETTERS: Record<'said' | 'unsaid', Record<string, Arrival>> = {
  said: {
    'a letter': {},
    'Zendesk, for an agent': { head: [...desk, 'Reply-To: club+id5@club.zendesk.example'] },
    'Freshdesk, for an agent': { head: [...desk, 'Precedence: bulk'], subject: '[#12] Re: Berths' },
    'a Google Group': {
      head: [
        'Precedence: list',
        'List-ID: <office.club.example>',
        'List-Unsubscribe: <https://groups.google.com/a/club.example/group/office/subscribe>',
      ],
    },
    'a sales program that offers to write no more': { head: ['List-Unsubscribe: <https://x>'] },
    'an acceptance from a calendar': { subject: 'Accepted: Berths', isNew: true },
    'a new letter that wants answers at the office': {
      head: ['Reply-To: office@elsewhere.example'],
      isNew: true,
    },
  },
  unsaid: {
    'Zendesk, that it got the letter': { head: desk, subject: '[Request received] Berths', after: SECONDS },
    'Freshdesk, that it got the letter': { head: [...desk, 'Precedence: bulk'], after: 3 },
    'Help Scout, that it got the letter': { head: ['Auto-Submitted: auto-replied'] },
    'Gmail, for somebody who is away': {
      head: ['Auto-Submitted: auto-replied', 'Precedence: bulk', 'X-Autoreply: yes'],
    },
    'Outlook, for somebody who is away': absence('Automatic reply'),
    'Outlook in German': absence('Automatische Antwort'),
    'Outlook in French': absence('Réponse automatique '),
    'Outlook in Polish': absence('Odpowiedź automatyczna'),
    'Outlook in Greek': absence('=?utf-8?B?zpHPhc+Ez4zOvM6xz4TOtyDOsc+AzqzOvc+EzrfPg863?='),
    'Outlook in Japanese': absence('=?utf-8?B?6Ieq5YuV5b+c562U?='),
    'an old mail server, for somebody who is away': { head: ['Precedence: junk'] },
    'that it was read': report('disposition-notification'),
    'that it did not arrive': report('delivery-status'),
    'a newsletter': { head: ['List-Unsubscribe: <https://x>', 'Precedence: bulk'], isNew: true },
    'a receipt': { from: 'no-reply@club.example' },
  },
}

it('hears what people say, whatever program sends it, and nothing that programs say', async () => {
  const own = { workspaceSlug: at.workspaceSlug }
  const leads: { id: string; name: string }[] = []
  for (const [name, { after = 60, isNew, ...letter }] of Object.entries({
    ...LETTERS.said,
    ...LETTERS.unsaid,
  })) {
    const email = `lead${leads.length}@club.example`
    const draft = {
      id: 'd',
      kind: 'draft' as const,
      subject: 'Berths',
      text: 'Hi',
      at: clock.now.toISOString(),
    }
    const document = { ...emptySalesLead(clock.now.toISOString()), title: name, email, activities: [draft] }
    const { id: recordId } = await at.founder.saveSalesRecord({ ...own, document })
    await at.founder.sendSalesDraftEmail({ ...own, recordId, activityId: 'd', expectedRevision: 1 })
    leads.push({ id: recordId, name })
    const ours = mailbox.letters.at(-1)!
    clock.now = new Date(clock.now.getTime() + after * 60_000)
    mailbox.write({ from: email, text: name, ...(!isNew && { answers: ours }), ...letter })
  }
  await at.founder.syncSalesReplies(own)
  const said: string[] = []
  for (const { id: recordId, name } of leads) {
    const { record } = await at.founder.getSalesRecord({ ...own, recordId })
    const { activities, email } = record.document as SalesLead
    if (activities.some(({ kind }) => kind === 'reply')) said.push(name)
    // Nothing of it says that the lead has another address.
    expect(email).toContain('@club.example')
  }
  expect(said).toEqual(Object.keys(LETTERS.said))
})

it('takes what a help desk sends at once for its receipt until somebody there has answered', async () => {
  const own = { workspaceSlug: at.workspaceSlug }
  const email = 'info@marina.example'
  const lead = { ...emptySalesLead(clock.now.toISOString()), title: 'Marina', email }
  const { id: recordId } = await at.founder.saveSalesRecord({ ...own, document: lead })
  const read = async () =>
    (await at.founder.getSalesRecord({ ...own, recordId })).record.document as SalesLead
  async function write() {
    const { revision, ...document } = await read()
    const draft = { id: `d${revision}`, kind: 'draft' as const, subject: 'Berths', text: 'Hi', at: '' }
    const activities = [...document.activities, { ...draft, at: clock.now.toISOString() }]
    await at.founder.saveSalesRecord({
      ...own,
      recordId,
      expectedRevision: revision,
      document: { ...document, revision, activities },
    })
    await at.founder.sendSalesDraftEmail({
      ...own,
      recordId,
      activityId: draft.id,
      expectedRevision: revision + 1,
    })
  }
  async function comes(text: string, minutes: number) {
    clock.now = new Date(clock.now.getTime() + minutes * 60_000)
    mailbox.write({ from: email, text, head: desk, answers: mailbox.letters.findLast(isOurs)! })
    await at.founder.syncSalesReplies(own)
  }
  const isOurs = ({ head }: (typeof mailbox.letters)[number]) => head.to === email
  for (const day of ['first', 'third', 'tenth']) {
    await write()
    await comes(`We got your letter on the ${day} day.`, SECONDS)
  }
  expect((await read()).stageId).toBe('contacted')
  await comes('How much is it?', 60)
  await write()
  await comes('We take it.', 1)
  const { activities } = await read()
  expect(activities.flatMap(({ kind, text }) => (kind === 'reply' ? text : []))).toEqual([
    'How much is it?',
    'We take it.',
  ])
})
