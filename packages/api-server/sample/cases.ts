// Customers who write to the company. Its support desk is not connected here, so their cases can be read, investigated
// and answered in draft, as after a source was disconnected.
import { findCase } from '../cases/case.ts'
import { addCaseEvent } from '../cases/case-events.ts'
import { receiveCase } from '../cases/receive-case.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { CASES } from './case-stories.ts'
import { calls, type SampleAgent } from './sample-agent.ts'
import { says, type WorkspaceScene } from './scene.ts'

const DESK = 'https://desk.havn.example/mcp'

/**
 * Replays each story with the clock at the time of its events: messages first, then the
 * investigation or the draft, if it has one.
 */
export async function sampleCases(scene: WorkspaceScene) {
  const { services, accountId, founder, clock, workspaceSlug } = scene
  const { store } = services
  const workspace = findWorkspace(store, accountId, workspaceSlug)
  const { automations } = await founder.listAutomations({ workspaceSlug })
  const { id: supportId } = automations.find(({ config }) => config.name === 'Support')!
  const enable = (enabled: boolean) => founder.setAutomationEnabled({ workspaceSlug, id: supportId, enabled })
  // Sets the clock and gives the same moment as text. Some calls below want only the first effect.
  const at = (minutes: number) => {
    clock.minutesAgo(minutes)
    return clock.now().toISOString()
  }
  // What was written weeks ago must not wake the agent now.
  await enable(false)
  for (const [index, { talk, investigation, closed, draft, ...reported }] of CASES.entries()) {
    // Mapping moves the clock from message to message, so it stands at the last one when the case
    // is received.
    const messages = talk.map(([author, ago, content], at_) => ({
      id: `m${at_}`,
      author,
      content,
      at: at(ago),
    }))
    // A story's closing word becomes the outcome of a resolved case, while without one the case is
    // open and its outcome null. External ids count up from 4100, so the third story gets 4102.
    const caseId = store.write(touch =>
      receiveCase(
        store,
        touch,
        workspace.id,
        { ...reported, messages },
        {
          wakes: false,
          origin: {
            source: DESK,
            external_id: String(4100 + index),
            source_revision: `sample-${index}`,
            source_status: JSON.stringify(
              closed ? { value: 'closed', category: 'closed' } : { value: 'open', category: 'open' },
            ),
            state: closed ? 'resolved' : 'open',
            outcome: closed ?? null,
          },
        },
      ),
    )
    const latest = talk.at(-1)![1]
    if (investigation) {
      // Five minutes after the last message, as fewer minutes ago means later.
      at(latest - 5)
      const { runId } = await founder.runAutomation({ workspaceSlug, id: supportId, caseId })
      const { conversationId } = await founder.getAutomationConversation({ workspaceSlug, runId })
      await report(scene.agent, conversationId, investigation)
    }
    if (draft) {
      at(latest - 20)
      // The case is looked up inside the write, as only its id is kept from receiving it.
      store.write(touch =>
        addCaseEvent(store, touch, findCase(store, workspace.id, caseId), {
          kind: 'draft',
          author: 'founder',
          body: draft,
          metadata: { kind: 'send_reply', content: draft },
        }),
      )
    }
  }
  await enable(true)
}

/**
 * Hands over the whole investigation as the arguments of the call, says its summary in the
 * conversation and ends the turn.
 */
async function report(agent: SampleAgent, conversationId: string, found: { summary: string }) {
  await agent.reports(conversationId, calls('report_case', found), says(found.summary))
  await agent.ends(conversationId)
}
