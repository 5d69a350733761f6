import { z } from 'zod'
import { companySituation } from '../automations/situation/company-situation.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { pageFrom } from '../host-tools/pages.ts'

/** Asked for where it is needed: given with each turn, all of it would stay in what the agent remembers of the talk. */
export const readWork = agentTool({
  name: 'read_work',
  description:
    'Read where the company’s work stands now: what waits for the founder, the initiatives, Builds and observations, and what the founder’s other agents last reported.',
  readOnly: true,
  input: z.object({}),
  run: ({ services: { store }, conversation }, { offset }) =>
    pageFrom(companySituation(store, conversation)!.text, offset),
})
