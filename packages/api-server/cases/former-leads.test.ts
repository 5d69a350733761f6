// Whoever was written to by Sales and answers there is the founder's lead; once nobody pursues them, they are heard here.
import { emptySalesLead, type SalesMove } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import { supportByMail } from '../testing/mailbox/support-by-mail.ts'

const { own, clock, made, listed, answer, use, sync, comes } = supportByMail()

async function lead(email: string) {
  const { founder } = made.at
  const at = clock.now.toISOString()
  const draft = { id: 'd', kind: 'draft' as const, subject: 'Berths', text: 'A berth for you?', at }
  const document = { ...emptySalesLead(at), title: email, email, activities: [draft] }
  const { id: recordId } = await founder.saveSalesRecord({ ...own, document })
  await founder.sendSalesDraftEmail({ ...own, recordId, activityId: 'd', expectedRevision: 1 })
  const letter = made.mailbox.letters.at(-1)!
  return {
    letter,
    says: (text: string) => comes(undefined, email, text, { answers: letter, subject: 'Re: Berths' }),
    async moves(event: SalesMove) {
      clock.now = new Date(clock.now.getTime() + 1000)
      const { record } = await founder.getSalesRecord({ ...own, recordId })
      await founder.moveSalesLead({ ...own, recordId, expectedRevision: record.document.revision, event })
    },
  }
}
const waiting = async () => (await listed('needs_me')).map(({ customerRef }) => customerRef)

it('calls the founder when a customer who was won writes in the thread of the offer', async () => {
  await use()
  const ann = await lead('ann@club.example')
  ann.says('Yes, please!')
  await sync()
  expect(await listed()).toEqual([])
  await ann.moves({ type: 'move', stageId: 'won' })
  await sync()
  expect(await listed()).toEqual([])
  ann.says('You charged us twice!')
  await sync()
  expect(await waiting()).toEqual(['ann@club.example'])
  await (await answer('The second one is on its way back.')).approve()
  expect(made.mailbox.sent.at(-1)).toMatchObject({ to: ['ann@club.example'] })
  expect(await waiting()).toEqual([])
})

it('calls for none of those who had said no before the mailbox was first read, and for who comes back', async () => {
  const bob = await lead('bob@club.example')
  bob.says('No, thanks.')
  await bob.moves({ type: 'lost', lostReasonId: 'not_a_fit' })
  await use()
  await sync()
  expect(await listed()).toEqual([])
  bob.says('We need one after all!')
  await sync()
  expect(await waiting()).toEqual(['bob@club.example'])
})
