import type { AutomationList, AutomationRecord } from '@quorvane/api-server'
import { useState } from 'react'
import { Link, useNavigate, useParams, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { CheckField } from '../../components/fields/choices.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor, Room } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { SessionModelPicker } from '../../conversation/pickers/ModelPicker.tsx'
import { useAutomations } from '../../data/automations.data.ts'
import { compared } from '../../data/drafts/compared.ts'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import { useEverydayAgent } from '../../data/runtimes.data.ts'
import { useSales } from '../../data/sales.data.ts'
import type { AudienceRecord } from '../../data/sales.model.ts'
import { useScope } from '../../lib/scope.ts'
import styles from './AutomationEditor.module.css'
import { AutomationSettings, AutomationWords } from './AutomationForm.tsx'
import {
  type AutomationDraft,
  editDraft,
  isBuiltIn,
  isValid,
  newDraft,
  toConfig,
} from './automation-draft.ts'
import { type EventSetup, EventSetupPanel } from './EventSetupPanel.tsx'

const BACK = { to: '/automations', label: 'Automations' }

export function AutomationEditor() {
  const { automationId } = useParams()
  const [query] = useSearchParams()
  const automations = useAutomations()
  const sales = useSales()
  const agent = useEverydayAgent()
  const audience = sales.data?.audiences.find(({ id }) => id === query.get('salesRecordId'))
  const { data, loading, error, retry, workspaceSlug } = automations
  const scope = `${workspaceSlug} ${automationId}`
  const isHere = useScope()
  // Shown once, so that a read that fails for a while must not take it away.
  const [issued, setIssued] = useState<{ scope: string; setup: EventSetup } | null>(null)
  const setup = issued?.scope === scope ? issued.setup : null
  const openId = automationId ?? setup?.id
  const saved = data?.automations.find(({ id }) => id === openId)
  const missing = data && automationId && !saved
  const isPrepared = automationId || !query.has('salesRecordId') || sales.isAnswered
  if (loading || error || missing || !data || !isPrepared)
    return (
      <Room bar={<TopBar back={BACK} title="Agent" />}>
        {error || missing ? (
          <>
            <Failed
              error={error ? `This agent couldn’t be loaded: ${error}` : 'This agent no longer exists.'}
              {...(error && { retry })}
            />
            <Link to="/automations" className={styles.link}>
              All automations
            </Link>
          </>
        ) : (
          <LoadingIndicator label="Loading agent…" />
        )}
      </Room>
    )
  return (
    <OpenEditor
      key={scope}
      automations={automations}
      data={data}
      byId={Boolean(automationId)}
      isHere={isHere}
      saved={saved}
      draftId={openId ?? `new ${query}`}
      start={{
        ...draftFor(query.get('template'), data, audience && scoutOf(audience, sales.data!.scoutPrompt)),
        ...agent,
      }}
      setup={setup}
      onIssued={setup => setIssued({ scope, setup })}
    />
  )
}

/** An agent that looks for an audience's leads. */
const scoutOf = ({ id, document }: AudienceRecord, guidance: string): Partial<AutomationDraft> => ({
  salesRecordId: id,
  name: `Scout ${document.title}`.slice(0, 120),
  guidance,
})

function draftFor(
  template: string | null,
  { templates }: AutomationList,
  scout: Partial<AutomationDraft> | undefined,
): AutomationDraft {
  const { name, prompt } = templates.postProgram
  return {
    ...newDraft('scheduled'),
    ...(template === 'post-program' && { name, guidance: prompt }),
    ...scout,
  }
}

interface SavedDraft {
  id: string
  document: AutomationDraft
  /** Of its signed events, when one was issued. */
  key?: string | undefined
}

const drafts = recordDrafts<AutomationDraft>('qv:automation')

/** The fields of the form tell the whole draft; only what they changed is the founder's. */
const changesOf = (before: AutomationDraft, next: AutomationDraft) =>
  Object.fromEntries(
    Object.entries(next).filter(([field, value]) => value !== before[field as keyof AutomationDraft]),
  ) as Partial<AutomationDraft>

interface OpenEditorProps {
  automations: ReturnType<typeof useAutomations>
  data: AutomationList
  byId: boolean
  isHere: ReturnType<typeof useScope>
  /** Absent until the first save. */
  saved: AutomationRecord | undefined
  draftId: string
  start: AutomationDraft
  /** A key that was just issued. */
  setup: EventSetup | null
  onIssued(setup: EventSetup): void
}

function OpenEditor(props: OpenEditorProps) {
  const { automations, data, byId, isHere, saved, draftId, start, setup, onIssued } = props
  const { save, setEnabled, changing, retry } = automations
  const navigate = useNavigate()
  const close = () => navigate('/automations')
  const editor = useRecordEditor<AutomationDraft, SavedDraft>({
    drafts,
    draftId,
    record: saved && { id: saved.id, document: editDraft(saved) },
    start,
    fallback: 'The automation could not be saved.',
    async save(document, requestId) {
      const { id, revision, enabled, toolChosen, rotateSigningSecret } = document
      const named = id ? { id, expectedRevision: revision } : { requestId }
      const answer = await save({
        ...named,
        config: toConfig(document),
        enabled,
        toolChosen,
        rotateSigningSecret,
      })
      return {
        id: answer.id,
        key: answer.signingSecret,
        document: {
          ...document,
          id: answer.id,
          revision: answer.revision,
          toolChosen: false,
          rotateSigningSecret: false,
        },
      }
    },
  })
  const { document: draft, newer, saving, error: failure, setError: setFailure } = editor
  const change = (next: AutomationDraft) => editor.change(changesOf(draft, next))

  async function commit() {
    const stillHere = isHere()
    const answer = await editor.save()
    // Perhaps a newer one is there.
    if (!answer) return void retry()
    if (!stillHere()) return
    if (!answer.key) return close()
    const config = toConfig(draft)
    const type = config.kind === 'reactive' ? (config.eventTypes[0] ?? '') : ''
    onIssued({ id: answer.id, key: answer.key, source: draft.eventSource.trim(), type })
  }
  const turn = () =>
    editor.act(async () => {
      const turned = await setEnabled(draft.id!, !draft.enabled)
      return { id: turned.id, document: editDraft(turned) }
    }, 'The automation could not be changed.')

  return (
    <Editor
      bar={
        <TopBar
          back={BACK}
          title={draft.name.trim() || 'New agent'}
          right={
            <>
              <SessionModelPicker
                selection={draft}
                onChange={selection => change({ ...draft, ...selection, toolChosen: true })}
              />
              {byId ? (
                <Button disabled={changing} onClick={turn}>
                  {draft.enabled ? 'Pause' : 'Resume'}
                </Button>
              ) : (
                <CheckField
                  label="Turn on"
                  checked={draft.enabled}
                  onChange={enabled => change({ ...draft, enabled })}
                />
              )}
              <LinkButton variant="quiet" to="/automations" onClick={editor.discard}>
                Cancel
              </LinkButton>
              <Button
                variant="primary"
                takesFields
                disabled={!isValid(draft) || newer !== null}
                busy={saving}
                busyLabel="Saving…"
                onClick={commit}
              >
                {draft.id ? 'Save' : 'Create agent'}
              </Button>
            </>
          }
        >
          {isBuiltIn(draft) && <Chip tone="dim">Built in</Chip>}
          {byId && <Chip tone={draft.enabled ? 'ok' : 'dim'}>{draft.enabled ? 'Active' : 'Paused'}</Chip>}
        </TopBar>
      }
      notices={
        (failure || setup || newer) && (
          <>
            {newer ? (
              <RevisionConflict
                {...compared(newer)}
                busy={saving}
                onKeepMine={editor.keepMine}
                onTakeTheirs={editor.takeLatest}
              >
                This agent changed while you were editing. Your draft is still here.
              </RevisionConflict>
            ) : (
              failure && <Failed error={failure} />
            )}
            {setup && <EventSetupPanel setup={setup} onDismiss={close} onError={setFailure} />}
          </>
        )
      }
      side={<AutomationSettings draft={draft} data={data} isNew={!draft.id && !byId} onChange={change} />}
    >
      <AutomationWords draft={draft} isNew={!draft.id && !byId} onChange={change} />
    </Editor>
  )
}
