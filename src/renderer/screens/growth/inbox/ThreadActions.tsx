import type { InboxThreadView } from '@quorvane/api-server'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import type { InboxActions } from '../../../data/inbox.data.ts'
import { useSales } from '../../../data/sales.data.ts'

interface ThreadActionsProps {
  thread: InboxThreadView['thread']
  actions: InboxActions
  /** The comment that is being answered. */
  target: string | null
}

const MOST = 100

/** What becomes of a thread besides an answer. */
export function ThreadActions({
  thread: { state, caseId, leadId },
  actions: { busy, setState, makeCase, attachLead },
  target,
}: ThreadActionsProps) {
  const { data } = useSales()
  const named = target ? { commentId: target } : {}
  const leads = (data?.leads ?? []).filter(lead => !lead.archived).slice(0, MOST)
  return (
    <>
      <Button disabled={busy} onClick={() => setState(state === 'done' ? 'open' : 'done')}>
        {state === 'done' ? 'Reopen' : 'Done'}
      </Button>
      {caseId ? (
        <LinkButton to={`/operations/cases/${caseId}`}>Open the case</LinkButton>
      ) : (
        <Button disabled={busy} onClick={() => makeCase(named)}>
          Make a case
        </Button>
      )}
      {leadId ? (
        <LinkButton to={`/sales/${leadId}`}>Open the lead</LinkButton>
      ) : (
        <>
          {leads.length > 0 && (
            <StudioSelect
              ariaLabel="Attach a lead"
              placeholder="Attach a lead"
              value=""
              disabled={busy}
              options={leads.map(({ id, title }) => ({ value: id, label: title }))}
              onChange={leadId => attachLead({ leadId })}
            />
          )}
          <Button disabled={busy} onClick={() => attachLead(named)}>
            New lead
          </Button>
        </>
      )}
    </>
  )
}
