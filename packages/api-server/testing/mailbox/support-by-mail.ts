// A founder whose customers write to the mailbox.
import { afterAll, beforeAll, beforeEach } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../founder-at-work.ts'
import { type Mailbox, startMailbox, type Written } from './stand-in.ts'

const START = '2026-03-10T12:00:00Z'

/** For a test file: everything is new before each test. Letters come a second after each other. */
export function supportByMail() {
  const clock = { now: new Date(START) }
  const made = {} as { mailbox: Mailbox; at: FounderAtWork; workspaceId: string; connectionId: string }
  const own = { workspaceSlug: '' }
  beforeAll(async () => {
    made.mailbox = await startMailbox({ now: () => clock.now })
    made.at = await founderAtWork({ now: () => clock.now, clocks: false, gmail: made.mailbox.gmail })
  })
  afterAll(async () => {
    await made.at.close()
    await made.mailbox.close()
  })
  beforeEach(async () => {
    clock.now = new Date(START)
    made.mailbox.empty()
    await connect('ada@harbour.example')
  })

  /** Another company, with this mailbox. */
  async function connect(email: string) {
    const { founder } = made.at
    const { id, slug } = await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
    own.workspaceSlug = slug
    made.workspaceId = id
    const { connectionId } = await founder.saveGmailConnection({ workspaceId: id, email, password: 'abcd' })
    made.connectionId = connectionId
  }
  const listed = async (filter: 'needs_me' | 'open' | 'resolved' = 'open') =>
    (await made.at.founder.listCases({ ...own, filter })).items
  const findCase = async (customer: string) => {
    const all = [...(await listed()), ...(await listed('resolved'))]
    const { id: caseId } = all.find(({ customerRef }) => customerRef === customer)!
    return made.at.founder.getCase({ caseId })
  }
  async function answer(content: string, customer?: string) {
    const { id: caseId, work } = await findCase(customer ?? (await listed())[0]!.customerRef)
    const { founder } = made.at
    const draft = await founder.updateCaseDraft({
      ...own,
      caseId,
      expectedWorkflowRevision: work.revision,
      draft: { kind: 'send_reply', content },
    })
    const { id: actionId, actionHash } = await founder.proposeCaseAction({
      ...own,
      caseId,
      expectedWorkflowRevision: draft.workflowRevision,
      draftEventId: draft.draftEventId,
      kind: 'send_reply',
    })
    return {
      caseId,
      approve: async () =>
        (await founder.decideAction({ actionId, decision: 'approve', expectedActionHash: actionHash }))
          .dispatch,
    }
  }

  return {
    own,
    clock,
    made,
    connect,
    listed,
    findCase,
    answer,
    use: (paused = false) =>
      made.at.founder.configureCxConnection({ ...own, configuration: { source: 'gmail', paused } }),
    sync: () => made.at.founder.syncCxConnection({ ...own, connectionId: made.connectionId }),
    /** In Gmail's thread of that name; without one, Gmail finds it. */
    comes(thread: string | undefined, from: string, text: string, more: Partial<Written> = {}) {
      clock.now = new Date(clock.now.getTime() + 1000)
      return made.mailbox.write({ from, text, ...(thread && { thread }), ...more })
    },
  }
}
