/*
 * Lays out the page of a single lead, stored or not yet created, around one shared editor. Fields,
 * draft, handles and activities change the editor's document, while moves, sends and reply syncs
 * go to the server through the sales actions. Those actions work on the stored record, so the page
 * keeps comparing what is on screen with what was last saved. Moves wait until there are no
 * unsaved edits; sending a message over a network asks only that the draft itself is saved.
 */
import type { SalesLead, SalesMove, SalesRecordDetail } from '@quorvane/api-server'
import { emptySalesLead } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { useInlineForm } from '../../components/inline-form.ts'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Notice } from '../../components/Notice.tsx'
import { SaveState } from '../../components/SaveState.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { useTakeAlong } from '../../data/drafts/own-drafts.ts'
import { useLeadChannels, useSales, useSalesActions } from '../../data/sales.data.ts'
import { reasonName } from '../../data/sales.model.ts'
import { placeToSettle } from '../../lib/errors.ts'
import { entries, LeadActivity, LeadDraft, NEW_LEAD } from './LeadActivity.tsx'
import { LeadChannels } from './LeadChannels.tsx'
import { LeadFields } from './LeadFields.tsx'
import { RecordRoom, SaveRecord } from './RecordRoom.tsx'
import { DueChip, StageChip } from './SalesMarks.tsx'
import { SalesNotices } from './SalesNotices.tsx'
import { useSalesEditor } from './sales-editor.ts'
import { localDay, type Pipeline } from './sales-view.ts'

/**
 * Narrows the answer of a send to a lead for the editor. This is a cast alone: nothing checks the
 * document's shape when it runs.
 */
const leadOf = ({ record }: { record: { id: string; document: unknown } }) =>
  record as { id: string; document: SalesLead }

/** One lead: who it is, where it stands, what was written and what happened. */
export function LeadRoom({ detail }: { detail: SalesRecordDetail | null }) {
  const { data: overview } = useSales()
  const actions = useSalesActions()
  // The day that came with the record wins, then the overview's; the local clock serves only until
  // one of them is there.
  const today = detail?.today ?? overview?.today ?? localDay(new Date())
  // A new lead has no detail, so its pipeline comes from the overview, and the page shows as
  // loading until that arrives.
  const pipeline = detail?.pipeline ?? overview?.pipeline.document
  // Run from onCreated below, with the new id: entries kept under NEW_LEAD, before the lead had an
  // id, can then follow it.
  const takeAlong = useTakeAlong(entries)
  const editor = useSalesEditor<SalesLead>({
    record: detail && { id: detail.record.id, document: detail.record.document as SalesLead },
    start: emptySalesLead(new Date().toISOString(), today),
    actions,
    // A title of spaces alone is refused as well. Null means there is nothing against saving.
    refusal: ({ title }) => (title.trim() ? null : 'Give this lead a name before saving.'),
    onCreated: id => takeAlong(NEW_LEAD, id),
  })
  // Called for a new lead too, with an empty id, because a hook can't be skipped on some renders.
  const channels = useLeadChannels(detail?.record.id ?? '')
  const [isLosing, setIsLosing] = useState(false)
  const { document, isNew, isDirty } = editor
  // Has to stay below the hooks: returning before one of them would change their number between
  // renders, which React doesn't allow.
  if (!pipeline) return <LoadingIndicator label="Loading lead…" />

  // The first activity of kind "draft" is the one that gets sent over a network; a second one
  // would be passed over here.
  const draft = document.activities.find(({ kind }) => kind === 'draft')
  // Only what is saved goes out; edits elsewhere in the lead hold nothing back.
  const savedLead = detail?.record.document as SalesLead | undefined
  // Matched by id, so a draft written since the last save has no saved counterpart.
  const saved = savedLead?.activities.find(({ id }) => id === draft?.id)
  // A new draft with the text "Hello" is compared with undefined and counts as edited. With no
  // draft on either side both comparisons are undefined against undefined, and it doesn't.
  const isDraftEdited = saved?.text !== draft?.text || saved?.subject !== draft?.subject
  const isLost = document.status === 'lost'
  // Holds back stage changes and the buttons for reopening, losing and qualifying, both while
  // edits are unsaved and while an earlier move is still running.
  const isFixed = isDirty || actions.moving
  // Needs a stored record: detail is asserted, so a call for a new lead would throw. It is a
  // function so that the id and revision are read when an action starts, not on each render.
  const known = () => ({ recordId: detail!.record.id, expectedRevision: document.revision })
  // Closes the lost-reason form only once the move went through. After a failure the form stays
  // open with the picked reason, ready for another try.
  async function move(event: SalesMove) {
    if (await editor.act(() => actions.move({ ...known(), event }), 'The lead could not be moved.'))
      setIsLosing(false)
  }
  async function send(activityId: string) {
    // Set within the request's catch and read after act has finished, because act reports a
    // failure in its result and doesn't hand the cause back.
    let isAsked = false
    const send = () =>
      actions.sendDraftEmail({ ...known(), activityId }).catch(cause => {
        isAsked = placeToSettle(cause) !== null
        // Thrown again so that act still sees the send as failed; swallowing it here would pass
        // undefined on to leadOf.
        throw cause
      })
    // The answer is unwrapped to the lead it holds, which is the form act is given for the editor
    // to work with.
    await editor.act(async () => leadOf(await send()), 'Could not send email via Gmail.')
    // The draft itself asks what became of it.
    if (isAsked) editor.setError(null)
  }
  // The draft is asserted because LeadChannels gets this callback only while there is a draft and
  // the lead isn't lost; otherwise it gets null.
  async function sendOn(platform: string, to: string) {
    const send = async () =>
      leadOf(await actions.sendDraftMessage({ ...known(), activityId: draft!.id, platform, to }))
    // A refusal stands beside the networks.
    if (!(await editor.act(send, ''))) editor.setError(null)
  }
  // Goes through attempt, not act: the result of a sync isn't unwrapped into a lead here. Detail
  // is asserted, and onSync is handed on only when there is one.
  const sync = () =>
    editor.attempt(() => actions.syncReplies(detail!.record.id), 'Could not sync Gmail replies.')
  // Spread over the bar's move buttons. The tooltip speaks of unsaved edits alone, so a button
  // that is off because a move is running shows none.
  const fixed = { disabled: isFixed, 'data-tooltip': isDirty ? 'Save your edits first' : undefined }

  return (
    <RecordRoom
      talk={detail && { recordId: detail.record.id, talk: detail.talk }}
      noRoom="Create the lead to open the agent room."
      editor={editor}
      bar={
        <TopBar
          back={{ to: '/sales', label: 'Back to Sales Studio' }}
          title={document.title || 'New lead'}
          right={
            <>
              {!isNew && isDirty && !actions.saving && <SaveState state="unsaved" />}
              {!isNew && isLost && (
                <Button {...fixed} onClick={() => void move({ type: 'reopen' })}>
                  Reopen
                </Button>
              )}
              {!isNew && !isLost && (
                <Button {...fixed} aria-expanded={isLosing} onClick={() => setIsLosing(!isLosing)}>
                  Mark lost
                </Button>
              )}
              {!isNew && !isLost && document.stageId === 'found' && (
                <Button {...fixed} onClick={() => void move({ type: 'qualify' })}>
                  Qualify
                </Button>
              )}
              <SaveRecord editor={editor} isAtWork={actions.saving} create="Create lead" />
            </>
          }
        >
          <StageChip lead={document} pipeline={pipeline} />
          {isLost ? (
            <Chip tone="crit">Lost · {reasonName(pipeline, document.lostReasonId)}</Chip>
          ) : (
            <DueChip lead={document} pipeline={pipeline} today={today} />
          )}
        </TopBar>
      }
      notices={
        <>
          {isLosing && (
            <LostReason
              reasons={pipeline.lostReasons}
              disabled={isFixed}
              onConfirm={lostReasonId => void move({ type: 'lost', lostReasonId })}
              onClose={() => setIsLosing(false)}
            />
          )}
          <SalesNotices editor={editor} />
        </>
      }
    >
      <LeadFields
        editor={editor}
        pipeline={pipeline}
        audiences={overview?.audiences ?? []}
        stageFixed={isFixed}
        onStage={stageId => void move({ type: 'move', stageId })}
      />
      <LeadDraft
        editor={editor}
        mailbox={detail?.emailCapability}
        threadSubject={detail?.threadSubject}
        sending={actions.sendingEmail || actions.sendingMessage}
        onSend={draft => void send(draft.id)}
        channels={
          <LeadChannels
            channels={channels}
            handles={document.handles ?? []}
            onChange={handles => editor.change({ handles })}
            savedHandles={savedLead?.handles ?? []}
            onSend={draft && !isLost ? (platform, to) => void sendOn(platform, to) : null}
            blocked={
              isDraftEdited
                ? 'Save the draft to send it.'
                : draft?.text.trim()
                  ? null
                  : 'Write the message first.'
            }
            error={actions.messageError}
            sending={actions.sendingMessage || actions.sendingEmail}
          />
        }
      />
      <LeadActivity
        editor={editor}
        syncing={actions.syncing}
        onSync={detail && (() => void sync())}
        canSync={detail?.emailCapability.syncAvailable ?? false}
      />
    </RecordRoom>
  )
}

interface LostReasonProps {
  reasons: Pipeline['lostReasons']
  /**
   * Turns off the picker and the confirm button. Cancel stays usable, so the form can be closed
   * while a move is running.
   */
  disabled: boolean
  onConfirm(reasonId: string): void
  onClose(): void
}

function LostReason({ reasons, disabled, onConfirm, onClose }: LostReasonProps) {
  // Empty until a reason is picked, which keeps Confirm off. The form is unmounted when it closes,
  // so opening it again starts without a reason.
  const [chosen, setChosen] = useState('')
  return (
    <fieldset ref={useInlineForm<HTMLFieldSetElement>(onClose)} aria-label="Mark lost">
      <Notice
        actions={
          <>
            <StudioSelect
              ariaLabel="Lost reason"
              placeholder="Why was it lost?"
              value={chosen}
              disabled={disabled}
              options={reasons.map(({ id, name }) => ({ value: id, label: name }))}
              onChange={setChosen}
            />
            <Button size="small" onClick={onClose}>
              Cancel
            </Button>
            <Button
              size="small"
              variant="primary"
              disabled={!chosen || disabled}
              onClick={() => onConfirm(chosen)}
            >
              Confirm lost
            </Button>
          </>
        }
      >
        The reason counts in Insights. A lost lead can be reopened.
      </Notice>
    </fieldset>
  )
}
