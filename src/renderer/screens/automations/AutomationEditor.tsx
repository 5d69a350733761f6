import type { AutomationList } from '@quorvane/api-server'
import { useState } from 'react'
import { Link, useNavigate, useParams, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { CheckField } from '../../components/fields/choices.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Editor, Room } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { SessionModelPicker } from '../../conversation/pickers/ModelPicker.tsx'
import { useAutomations } from '../../data/automations.data.ts'
import { useSales } from '../../data/sales.data.ts'
import type { AudienceRecord } from '../../data/sales.model.ts'
import { failureMessage } from '../../lib/errors.ts'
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
  const audience = sales.data?.audiences.find(({ id }) => id === query.get('salesRecordId'))
  const { data, loading, error, retry, workspaceSlug } = automations
  const scope = `${workspaceSlug} ${automationId}`
  const isHere = useScope()
  // Kept above the failure view, so that a read that fails for a while costs neither words nor a new key.
  const [kept, setKept] = useState<(Work & { scope: string }) | null>(null)
  const saved = data?.automations.find(({ id }) => id === automationId)
  const missing = data && automationId && !saved
  const isPrepared = automationId || !query.has('salesRecordId') || !sales.loading
  if (loading || error || missing || !data || !isPrepared)
    return (
      <Room bar={<TopBar back={BACK} title="Agent" />}>
        {error || missing ? (
          <>
            <Failed
              error={error ? `This agent couldn’t be loaded: ${error}` : 'This agent no longer exists.'}
              {...(error && { retry, retryLabel: 'Retry' })}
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
  const work: Work =
    kept?.scope === scope
      ? kept
      : {
          draft: saved
            ? editDraft(saved)
            : draftFor(query.get('template'), data, audience && scoutOf(audience, sales.data!.scoutPrompt)),
          setup: null,
        }
  return (
    <OpenEditor
      key={scope}
      automations={automations}
      data={data}
      byId={Boolean(automationId)}
      isHere={isHere}
      work={work}
      // What was typed while an answer was on its way stays; what belongs to another agent is left alone.
      update={next =>
        setKept(now => (now && now.scope !== scope ? now : { ...work, ...now, ...next(now ?? work), scope }))
      }
    />
  )
}

interface Work {
  draft: AutomationDraft
  /** A key that was just issued. */
  setup: EventSetup | null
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

function OpenEditor({
  automations: { save, setEnabled, saving, changing },
  data,
  byId,
  isHere,
  work: { draft, setup },
  update,
}: {
  automations: ReturnType<typeof useAutomations>
  data: AutomationList
  byId: boolean
  isHere: ReturnType<typeof useScope>
  work: Work
  update(next: (work: Work) => Partial<Work>): void
}) {
  const [failure, setFailure] = useState<string | null>(null)
  const navigate = useNavigate()
  const close = () => navigate('/automations')
  const change = (draft: AutomationDraft) => update(() => ({ draft }))

  async function commit() {
    setFailure(null)
    const config = toConfig(draft)
    const stillHere = isHere()
    const { id, enabled, rotateSigningSecret } = draft
    try {
      const answer = await save({ ...(id && { id }), config, enabled, rotateSigningSecret })
      if (!stillHere()) return
      const key = answer.signingSecret
      if (!key) return close()
      const type = config.kind === 'reactive' ? (config.eventTypes[0] ?? '') : ''
      update(now => ({
        draft: { ...now.draft, id: answer.id, rotateSigningSecret: false },
        setup: { id: answer.id, key, source: draft.eventSource.trim(), type },
      }))
    } catch (cause) {
      setFailure(failureMessage(cause, 'The automation could not be saved.'))
    }
  }
  async function turn() {
    setFailure(null)
    const enabled = !draft.enabled
    try {
      await setEnabled(draft.id!, enabled)
      update(now => ({ draft: { ...now.draft, enabled } }))
    } catch (cause) {
      setFailure(failureMessage(cause, String(cause)))
    }
  }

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
                onChange={selection => change({ ...draft, ...selection })}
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
              <LinkButton variant="quiet" to="/automations">
                Cancel
              </LinkButton>
              <Button
                variant="primary"
                disabled={!isValid(draft)}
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
        (failure || setup) && (
          <>
            {failure && <Failed error={failure} />}
            {setup && <EventSetupPanel setup={setup} onDismiss={close} onError={setFailure} />}
          </>
        )
      }
      side={<AutomationSettings draft={draft} data={data} isNew={!draft.id && !byId} onChange={change} />}
    >
      <AutomationWords draft={draft} onChange={change} />
    </Editor>
  )
}
