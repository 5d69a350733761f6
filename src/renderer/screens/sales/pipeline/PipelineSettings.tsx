import type { SalesPipeline } from '@quorvane/api-server'
import { Button } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Editor } from '../../../components/layout/Room.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { RevisionConflict } from '../../../components/RevisionConflict.tsx'
import { SaveState } from '../../../components/SaveState.tsx'
import { compared } from '../../../data/drafts/compared.ts'
import { recordDrafts, useRecordEditor } from '../../../data/drafts/record-editor.ts'
import { useSales, useSalesActions } from '../../../data/sales.data.ts'
import type { Lead } from '../sales-view.ts'
import { Cadence, Goal } from './CadenceAndGoal.tsx'
import { OwnFields } from './OwnFields.tsx'
import { type PipelineDraft, pipelineDraft, toPipeline } from './pipeline-draft.ts'
import { LostReasons, Stages } from './Stages.tsx'

const BACK = { to: '/sales', label: 'Back to Sales Studio' }
const drafts = recordDrafts<PipelineDraft>('qv:sales-pipeline')

export function PipelineSettings() {
  const { data, loading, retry } = useSales()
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
      if (typeof document === 'string') throw new Error(document)
      const saved = await actions.save({
        recordId: stored.id,
        expectedRevision: document.revision,
        document,
      })
      return asTyped(saved as SalesPipeline)
    },
  })
  const { document: draft, change, isDirty, saving, error, newer } = editor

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
                takesFields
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
      <Stages draft={draft} change={change} leads={leads} />
      <LostReasons draft={draft} change={change} leads={leads} />
      <Cadence draft={draft} change={change} />
      <OwnFields draft={draft} change={change} />
      <Goal draft={draft} change={change} />
    </Editor>
  )
}
