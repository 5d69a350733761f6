/*
 * Edits the sales pipeline: its stages, lost reasons, follow-up waits, lead fields and goal. The
 * stored pipeline is turned into a draft form, all sections change that one draft, and nothing
 * reaches the server until Save turns it back. Leads are read only to count how many use a stage
 * or a reason, which decides whether it may be removed. If a newer version turns up during
 * editing, Save stays off until the user has settled which one to keep.
 */
import type { SalesPipeline } from '@quorvane/api-server'
import { SYSTEM_REASONS, SYSTEM_STAGES } from '@quorvane/operating-contracts'
import { ArrowDown, ArrowUp } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { ConfirmDialog } from '../../components/ConfirmDialog.tsx'
import { BareInput } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { SaveState } from '../../components/SaveState.tsx'
import { Section } from '../../components/Section.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { compared } from '../../data/drafts/compared.ts'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import { useSales, useSalesActions } from '../../data/sales.data.ts'
import { counted } from '../../lib/counted.ts'
import styles from './Pipeline.module.css'
import { AddButton, NameInput, RemoveButton, Row } from './PipelineRow.tsx'
import { movedStage, type PipelineDraft, pipelineDraft, toPipeline, withStage } from './pipeline-draft.ts'
import type { Lead } from './sales-view.ts'

const BACK = { to: '/sales', label: 'Back to Sales Studio' }
/**
 * Made once for the module, outside the components, so the store is the same one on every render
 * and mount. The pipeline's id tells its draft apart within it.
 */
const drafts = recordDrafts<PipelineDraft>('qv:sales-pipeline')
/**
 * Upper limits for the Add buttons only. With 5 waits "Add wait" is off, while a stored list that
 * is already longer would still be shown whole.
 */
const MOST = { stages: 12, reasons: 20, waits: 5, fields: 8 }

export function PipelineSettings() {
  const { data, loading, retry } = useSales()
  // Data is looked at before loading, so a reload with data still in hand leaves the editor in
  // place and doesn't swap it for the indicator.
  if (data) return <PipelineEditor stored={data.pipeline} leads={data.leads} />
  return (
    <Editor bar={<TopBar back={BACK} title="Pipeline" />}>
      {loading ? (
        <LoadingIndicator label="Loading pipeline…" />
      ) : (
        <Failed error="The pipeline could not be loaded." retry={retry} />
      )}
    </Editor>
  )
}

function PipelineEditor({ stored, leads }: { stored: SalesPipeline; leads: readonly Lead[] }) {
  const actions = useSalesActions()
  // The field whose removal is waiting for a yes. Only fields ask first; stages and reasons are
  // instead kept from removal while a lead uses them.
  const [removing, setRemoving] = useState<{ id: string; name: string } | null>(null)
  // Puts a pipeline into the form the inputs work with, where waits and the goal target are text.
  // The stored record and the answer to a save both pass through it, so the editor compares like
  // with like.
  const asTyped = ({ id, document }: SalesPipeline) => ({ id, document: pipelineDraft(document) })
  const record = asTyped(stored)
  const editor = useRecordEditor({
    drafts,
    draftId: stored.id,
    record,
    start: record.document,
    fallback: 'The pipeline could not be saved.',
    async save(draft) {
      const document = toPipeline(draft)
      // A string from toPipeline is the reason the draft can't be saved. Thrown here, it ends the
      // save before any request is made.
      if (typeof document === 'string') throw new Error(document)
      const saved = await actions.save({
        recordId: stored.id,
        expectedRevision: document.revision,
        document,
      })
      // The editor holds drafts, so the saved document has to be turned back into one before it is
      // returned.
      return asTyped(saved as SalesPipeline)
    },
  })
  // A non-null newer is the conflicting version. It turns Save off and shows the conflict notice,
  // where the user either keeps the draft or takes the latest.
  const { document: draft, change, isDirty, saving, error, newer } = editor
  // Waits are the one list without ids: they are keyed by position and taken away only from the
  // end, and the last remaining one can't be removed. A new wait repeats the one before it, so
  // "3", "7" becomes "3", "7", "7"; an empty list would start with "4". Their inputs let through
  // digits or nothing, so a box may stand empty while typing. The goal target also takes one
  // decimal point, which means "12." or a lone "." can be in the draft when Save runs.
  const { stages, lostReasons, waits, fields } = draft

  return (
    <Editor
      bar={
        <TopBar
          back={BACK}
          title="Pipeline"
          right={
            <>
              {isDirty && !saving && (
                <>
                  <SaveState state="unsaved" />
                  <Button variant="quiet" onClick={editor.discard}>
                    Discard changes
                  </Button>
                </>
              )}
              <Button
                variant="primary"
                disabled={!isDirty || newer !== null}
                busy={saving}
                busyLabel="Saving…"
                onClick={() => void editor.save()}
              >
                Save
              </Button>
            </>
          }
        />
      }
      notices={
        <>
          {error && <Failed error={error} />}
          {newer && (
            <RevisionConflict
              {...compared(newer)}
              busy={saving}
              onKeepMine={editor.keepMine}
              onTakeTheirs={editor.takeLatest}
            >
              The pipeline changed while you were editing. Your changes are still here.
            </RevisionConflict>
          )}
        </>
      }
    >
      <Section label="Stages">
        {stages.map((stage, at) => {
          // A stage that still holds leads can't be removed, as they would be left pointing at an
          // id that no longer exists. The count covers saved leads and is shown beside the stage.
          const here = leads.filter(({ stageId }) => stageId === stage.id).length
          // System stages are told by position, so they must stay at the front. If there were 3,
          // index 3 would be the first own stage: its up button is off, so it can't slip in among
          // them. Remove would be off at 4 stages or fewer, which leaves at least one own stage.
          // The last stage is the won one, also by position, so moving another to the end makes
          // that one the won stage.
          const isOwn = at >= SYSTEM_STAGES.length
          return (
            <Row key={stage.id}>
              <NameInput
                label={`Stage ${at + 1} name`}
                value={stage.name}
                onChange={name => change({ stages: renamed(stages, stage.id, name) })}
              />
              {at === stages.length - 1 && <Chip tone="ok">Won stage</Chip>}
              {isOwn && (
                <>
                  {here > 0 && <span className={styles.note}>{counted(here, 'lead')} here</span>}
                  <IconButton
                    label={`Move ${stage.name} up`}
                    disabled={at === SYSTEM_STAGES.length}
                    onClick={() => change({ stages: movedStage(stages, at, -1) })}
                  >
                    <ArrowUp aria-hidden="true" />
                  </IconButton>
                  <IconButton
                    label={`Move ${stage.name} down`}
                    disabled={at === stages.length - 1}
                    onClick={() => change({ stages: movedStage(stages, at, 1) })}
                  >
                    <ArrowDown aria-hidden="true" />
                  </IconButton>
                  <RemoveButton
                    name={stage.name}
                    disabled={here > 0 || stages.length <= SYSTEM_STAGES.length + 1}
                    onClick={() => change({ stages: without(stages, stage.id) })}
                  />
                </>
              )}
            </Row>
          )
        })}
        <AddButton
          disabled={stages.length >= MOST.stages}
          onClick={() => change({ stages: withStage(stages) })}
        >
          Add stage
        </AddButton>
      </Section>

      <Section label="Lost reasons">
        {lostReasons.map((reason, at) => {
          // Counted by the reason's id alone, whatever the lead's status. System reasons come
          // first and get no remove button at all, though they can be renamed.
          const lost = leads.filter(({ lostReasonId }) => lostReasonId === reason.id).length
          return (
            <Row key={reason.id}>
              <NameInput
                label={`Reason ${at + 1} name`}
                value={reason.name}
                onChange={name => change({ lostReasons: renamed(lostReasons, reason.id, name) })}
              />
              {lost > 0 && <span className={styles.note}>{counted(lost, 'lead')} lost</span>}
              {at >= SYSTEM_REASONS.length && (
                <RemoveButton
                  name={reason.name}
                  disabled={lost > 0}
                  onClick={() => change({ lostReasons: without(lostReasons, reason.id) })}
                />
              )}
            </Row>
          )
        })}
        <AddButton
          disabled={lostReasons.length >= MOST.reasons}
          onClick={() => change({ lostReasons: [...lostReasons, { ...made(), name: 'New reason' }] })}
        >
          Add reason
        </AddButton>
      </Section>

      <Section label="Follow-up cadence">
        {waits.map((wait, at) => (
          <Row key={at}>
            <span>After message {at + 1}, wait</span>
            <BareInput
              label={`Wait after message ${at + 1}`}
              inputMode="numeric"
              className={styles.days}
              value={wait}
              onChange={({ target }) =>
                /^\d*$/.test(target.value) && change({ waits: waits.with(at, target.value) })
              }
            />
            <span>days</span>
          </Row>
        ))}
        <div className={styles.adds}>
          <AddButton
            disabled={waits.length >= MOST.waits}
            onClick={() => change({ waits: [...waits, waits.at(-1) ?? '4'] })}
          >
            Add wait
          </AddButton>
          <Button
            size="small"
            variant="quiet"
            disabled={waits.length <= 1}
            onClick={() => change({ waits: waits.slice(0, -1) })}
          >
            Remove last wait
          </Button>
        </div>
      </Section>

      <Section label="Lead fields">
        {fields.map((field, at) => (
          <Row key={field.id}>
            <NameInput
              label={`Field ${at + 1} name`}
              value={field.name}
              onChange={name => change({ fields: renamed(fields, field.id, name) })}
            />
            <StudioSelect
              ariaLabel={`Field ${at + 1} type`}
              value={field.type}
              options={[
                { value: 'text', label: 'Text' },
                { value: 'number', label: 'Number' },
              ]}
              onChange={type =>
                change({
                  fields: fields.with(at, { ...field, type: type === 'number' ? 'number' : 'text' }),
                })
              }
            />
            <RemoveButton name={field.name} onClick={() => setRemoving(field)} />
          </Row>
        ))}
        <AddButton
          disabled={fields.length >= MOST.fields}
          onClick={() => change({ fields: [...fields, { ...made(), name: 'New field', type: 'text' }] })}
        >
          Add field
        </AddButton>
      </Section>

      <Section label="Goal">
        <Row>
          <NameInput
            label="Goal label"
            placeholder="What leads add up to"
            value={draft.goalLabel}
            onChange={goalLabel => change({ goalLabel })}
          />
          <BareInput
            label="Goal target"
            placeholder="Target"
            inputMode="decimal"
            className={styles.target}
            value={draft.goalTarget}
            onChange={({ target }) =>
              /^\d*\.?\d*$/.test(target.value) && change({ goalTarget: target.value })
            }
          />
        </Row>
      </Section>

      {removing && (
        <ConfirmDialog
          title="Remove this field?"
          confirmLabel="Remove field"
          description={`Leads keep the ${removing.name} they already have, but it no longer shows or filters.`}
          onClose={() => setRemoving(null)}
          onConfirm={() => {
            // Takes the field out of the draft only. Until Save is pressed, discarding the changes
            // brings it back.
            change({ fields: without(fields, removing.id) })
            setRemoving(null)
          }}
        />
      )}
    </Editor>
  )
}

/**
 * The least an entry needs for the helpers below, which serve stages, reasons and fields alike.
 */
interface Named {
  id: string
  name: string
}
/**
 * The id is made in the browser so that a new entry can be keyed, renamed and removed before it
 * was ever saved.
 */
const made = () => ({ id: crypto.randomUUID() })
/**
 * Found by id, not by name, since two entries may share a name: adding two reasons gives "New
 * reason" twice. The list and the renamed entry are copied, so the draft it came from stays as it
 * was.
 */
const renamed = <One extends Named>(all: readonly One[], id: string, name: string) =>
  all.map(one => (one.id === id ? { ...one, name } : one))
/**
 * Returns a new list and leaves the given one alone. An id that isn't in it takes nothing out.
 */
const without = <One extends Named>(all: readonly One[], id: string) => all.filter(one => one.id !== id)
