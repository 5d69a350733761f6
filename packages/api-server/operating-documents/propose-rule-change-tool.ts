import { changeRuleAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { propose, replace } from '../decisions/propose.ts'
import { waitingOf } from '../decisions/waiting.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { Refusal } from '../refusal.ts'
import { SLUGS } from './baseline/baseline.ts'
import { archivedText, inForce } from './copies.ts'
import { reaches } from './overtaken.ts'

const change = z.object({
  find: z.string().min(1).describe('A passage of the text as it stands; it must occur exactly once.'),
  replace: z.string(),
})

export const proposeRuleChange = agentTool({
  name: 'propose_rule_change',
  description:
    'Ask the founder to change the guidance that agents follow here, when something learnt should hold for later work too. Not for what matters only in this conversation. It holds once the founder has approved it. It spares them no question for permission: with Claude Code, only an allow rule in their own ~/.claude/settings.json does.',
  input: z.object({
    slug: z.enum(SLUGS).describe('The document, as your operating documents name it.'),
    scope: z
      .enum(['workspace', 'account'])
      .default('workspace')
      .describe('"workspace": this company; "account": all of the founder’s companies.'),
    changes: z.array(change).max(50).default([]),
    archive: z.boolean().default(false).describe('Agents stop following the whole document.'),
    reason: z
      .string()
      .trim()
      .min(1)
      .max(2000)
      .describe('What happened that shows the need, in a sentence or two.'),
  }),
  run({ services, touch, accountId, conversation }, { slug, scope, changes, archive, reason }) {
    const place = { workspaceId: conversation.workspace_id, missionId: conversation.id }
    const company = { accountId, workspaceId: conversation.workspace_id }
    const followed = inForce(services.store, company, slug)
    const { title, content: before } = followed
    if (!reaches(followed, { scope }))
      throw new Refusal(
        'CONFLICT',
        `This company follows its own text of “${title}”, which a change for all companies doesn’t reach. Propose it with the scope "workspace".`,
      )
    const edited = changes.reduce((text, { find, replace }) => {
      const [start, end, ...more] = text.split(find)
      if (end === undefined || more.length)
        throw new Refusal('BAD_REQUEST', `“${find}” must occur exactly once in the text: ${text}`)
      return `${start}${replace}${end}`
    }, before)
    const after = archive ? archivedText(before, services.store.now()) : edited
    if (after === before || !after.trim())
      throw new Refusal('BAD_REQUEST', 'Name changes that leave a different text, or archive the document.')
    const payload = { slug, title, scope, archive, reason, sources: [], before, after }
    // Both hold the whole text: whoever approved the first one seen would end the other, perhaps the corrected one.
    const earlier = waitingOf(services.store, place.workspaceId, changeRuleAction).filter(
      one => one.mission_id === conversation.id && one.payload.slug === slug && one.payload.scope === scope,
    )
    const { id: actionId } = propose(services, touch, place, changeRuleAction, payload)
    replace(services.store, touch, place.workspaceId, earlier)
    return {
      actionId,
      ...(earlier.length && {
        note: 'Your earlier change of this document no longer waits for the founder. If it is still needed too, propose both in one.',
      }),
    }
  },
})
