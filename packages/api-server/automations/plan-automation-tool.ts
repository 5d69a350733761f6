import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import { addEvent } from '../conversations/events.ts'
import { addLink } from '../conversations/links.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { knows, rememberLeft } from '../host-tools/known-version.ts'
import { Refusal } from '../refusal.ts'
import type { AutomationRow } from './automation.ts'
import { writeAutomation } from './save-automation.ts'
import { nextRun } from './schedule.ts'

const versionOf = ({ id, revision }: AutomationRow) => ({ id, versionId: String(revision) })

export const planAutomation = agentTool({
  name: 'plan_automation',
  description:
    'Prepare what should go on by itself, during this initiative and after it: an agent that does one task on a schedule, without this conversation. It is off until the founder turns it on.',
  input: z.object({
    name: z.string().trim().min(1).max(120),
    guidance: z
      .string()
      .trim()
      .min(1)
      .max(12_000)
      .describe(
        'The whole task: what to read, what to judge it by, what to save. It works in an empty folder of its own: for each file of this initiative’s folder it has to ask the founder, every time.',
      ),
    schedule: z
      .string()
      .trim()
      .max(200)
      .describe('Five cron fields in the founder’s own time, as 0 8 * * 1 for Mondays at eight.'),
  }),
  run({ services: { store }, touch, conversation }, { name, guidance, schedule }) {
    const { workspace_id: workspaceId, engine, model } = conversation
    const config = {
      version: 2 as const,
      kind: 'scheduled' as const,
      cronExpression: schedule,
      name,
      guidance,
      engine,
      model,
    }
    // While it is off nobody else would look at its schedule.
    nextRun(config, timezoneOf(store, workspaceId), store.now())
    // Prepared again, it is the same one, until the founder has changed it or turned it on.
    const known = store.get<AutomationRow>(
      `SELECT a.* FROM automations a JOIN links l ON l.kind = 'automation' AND l.ref = a.id
       WHERE l.conversation_id = ? AND a.config ->> 'name' = ?`,
      conversation.id,
      name,
    )
    if (known && known.revision > 1 && !knows(store, conversation, versionOf(known)))
      throw new Refusal(
        'CONFLICT',
        `“${name}” is there already, and the founder changes it under Automations. Tell them what should be otherwise.`,
      )
    const saved = writeAutomation(store, touch, workspaceId, {
      known: known ?? null,
      config,
      enabled: false,
      issues: false,
    })
    const { id } = saved
    rememberLeft(store, conversation, versionOf(saved))
    addLink(store, conversation, { kind: 'automation', ref: id, title: name })
    addEvent(store, conversation, {
      type: 'automation',
      title: `Prepared the automation ${name}`,
      resourceType: 'automation',
      resourceId: id,
    })
    return { automationId: id }
  },
})
