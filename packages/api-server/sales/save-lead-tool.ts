import { randomUUID } from 'node:crypto'
import {
  dayIn,
  emailAddress,
  handleName,
  isSameHandle,
  type SalesActivity,
  type SalesLead,
  salesLead,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import { hasFounderWritten } from '../conversations/conversation.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { outward } from '../host-tools/outward-words.ts'
import { isSameAddress } from '../integrations/gmail/email-address.ts'
import { ourPlatform } from '../integrations/zernio/words.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { chosenDay } from './due-day.ts'
import { isUnderToday } from './due-leads.ts'
import { isFounders } from './keep-said.ts'
import { evidence, given, putOnRecord, seen, text } from './put-on-record.ts'
import { findLead, findSalesRow, newLead } from './sales-record.ts'
import { requireOnce } from './same-person.ts'

/** Whole, as the founder's form takes it: one without its scheme would keep them from saving the lead. */
const link = z.union([z.literal(''), z.url().max(2000)])

const handles = z
  .array(
    z.object({
      platform: z
        .string()
        .trim()
        .toLowerCase()
        .overwrite(ourPlatform)
        .max(40)
        .describe('Such as x, instagram or linkedin.'),
      handle: text.max(200).refine(handleName, 'This names nobody.'),
    }),
  )
  .max(10)
  .describe('What they are called on networks.')

/** One for each network. */
const joined = (held: SalesLead['handles'] = [], added: z.infer<typeof handles>) => [
  ...held.filter(({ platform }) => added.every(one => one.platform !== platform)),
  ...added.map(one => ({ ...one, handle: handleName(one.handle) })),
]

/**
 * What a change takes from a lead that may be the founder's: a customer's letter may name another address to write to, and
 * whoever finds a lead once more, or drafts a letter on the day of a call, hasn't read what they noted.
 */
function writtenOver(lead: SalesLead, next: Partial<SalesLead>, timezone: string): string[] {
  const { email, notes, nextStep, dueDate, stageSince, handles = [] } = lead
  // Whoever is found or qualified is due on that same day, though nobody chose it.
  const isAgreed =
    dueDate !== null && dueDate === chosenDay(lead) && dueDate > dayIn(new Date(stageSince), timezone)
  const isOtherAddress = next.email !== undefined && !isSameAddress(email, next.email)
  const isOtherHandle = (held: (typeof handles)[number]) =>
    next.handles?.some(one => one.platform === held.platform && !isSameHandle(one.handle, held.handle))
  return [
    isOtherAddress && email,
    ...handles.filter(isOtherHandle).map(({ handle, platform }) => `${handle} (${platform})`),
    isAgreed && next.nextStep?.includes(nextStep.trim()) === false && nextStep,
    next.notes?.includes(notes.trim()) === false && notes,
  ].flatMap(words => words || [])
}

/** It promises no day: a lead that was won never comes up under Today. */
const NOT_DUE =
  'Sales doesn’t show it under Today now. It waits on the lead, under Sales → Leads: tell the founder.'

export const saveLeadTool = agentTool({
  name: 'save_lead',
  description:
    'Put a lead on record, or add to one by its recordId; fields that you leave out stay as they are. A draft is the message that the founder would send: it waits for them, and nothing is sent.',
  input: z.object({
    recordId: idOf('sales_records').optional(),
    audienceId: idOf('sales_records').optional().describe('The audience that it was found for.'),
    title: text.max(200).optional().describe('The person or organization; needed for a new lead.'),
    company: text.max(200).optional(),
    contactName: text.max(200).optional(),
    role: text.max(200).optional(),
    email: z.union([z.literal(''), emailAddress]).optional(),
    handles: handles.optional(),
    website: link.optional(),
    source: z
      .object({ label: text.max(200), url: link })
      .optional()
      .describe('Where it was found.'),
    fit: z.number().min(0).max(100).optional().describe('How well it fits the audience, in percent.'),
    notes: text.optional().describe('Why it fits.'),
    nextStep: text
      .max(1000)
      .optional()
      .describe(
        'What comes after the draft, such as a call: that a draft is to be sent shows by itself. Stays until it is changed. Only the founder sets the day that reminds them of it, and the stage. Won and lost leads remind them of nothing; for those they need their own calendar.',
      ),
    evidence: evidence.optional(),
    draft: z
      .object({ subject: outward(text.max(300)), text: outward(text) })
      .optional()
      .describe(
        'In plain text; no file can go with it. A letter that needs one, the founder sends from Gmail.',
      ),
    note: text.optional().describe('Something that happened or was found out, for its history.'),
    others: z
      .array(idOf('sales_records'))
      .max(20)
      .default([])
      .describe('For a new lead: leads of the same name that are somebody else.'),
  }),
  run(use, { recordId, evidence, draft, note, others, ...fields }) {
    const { store } = use.services
    const workspaceId = use.conversation.workspace_id
    const at = store.now().toISOString()
    if (fields.audienceId && findSalesRow(store, workspaceId, fields.audienceId).kind !== 'audience')
      throw notFound('audience')
    requireOnce(store, workspaceId, fields, { recordId, others })
    const { id } = putOnRecord<SalesLead>(use, 'lead', salesLead, recordId, known => {
      const lead = known ?? newLead(store, workspaceId)
      // With the draft, the founder would lose sight of a message that this lead may have.
      if (draft && lead.activities.some(one => one.kind === 'draft' && one.sendingSince))
        throw new Refusal(
          'CONFLICT',
          'The present draft may have gone out. The founder must look into Gmail first.',
        )
      const former = writtenOver(lead, fields, timezoneOf(store, workspaceId))
      if (former.length && !hasFounderWritten(store, use.conversation))
        throw new Refusal(
          'CONFLICT',
          `${lead.title} has an address, handle, notes or an agreed next step already, which only the founder changes. Leave out yours, and tell what you found in a note.`,
        )
      const before = draft && lead.activities.find(isFounders)
      if (before && !hasFounderWritten(store, use.conversation))
        throw new Refusal('CONFLICT', 'The founder is writing this message already. Leave out the draft.')
      const written = (kind: SalesActivity['kind'], words: { subject?: string; text: string }) => ({
        id: randomUUID(),
        kind,
        at,
        ...words,
      })
      return {
        ...lead,
        ...given(fields),
        ...(fields.handles && { handles: joined(lead.handles, fields.handles) }),
        evidence: [...lead.evidence, ...seen(evidence, at)],
        activities: [
          ...lead.activities.filter(({ kind }) => !draft || kind !== 'draft'),
          // Whoever asked for another one may still want their own words.
          ...(before ? [written('note', { text: `Your draft before this one:\n${before.text}` })] : []),
          ...(former.length
            ? [written('note', { text: `What stood here before:\n${former.join('\n')}` })]
            : []),
          ...(note ? [written('note', { text: note })] : []),
          ...(draft ? [{ ...written('draft', draft), proposed: draft }] : []),
        ],
      }
    })
    // On the lead's own page they have it before them.
    const isElsewhere = draft && use.conversation.subject_id !== id
    return isElsewhere && !isUnderToday(store, workspaceId, findLead(store, workspaceId, id).lead)
      ? { recordId: id, draft: NOT_DUE }
      : { recordId: id }
  },
})
