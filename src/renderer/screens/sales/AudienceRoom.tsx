import type { SalesAudience, SalesRecordDetail } from '@quorvane/api-server'
import { emptySalesAudience } from '@quorvane/operating-contracts'
import { Button, LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { SaveState } from '../../components/SaveState.tsx'
import { Section } from '../../components/Section.tsx'
import { useSales, useSalesActions, useSalesAgent } from '../../data/sales.data.ts'
import { stageName } from '../../data/sales.model.ts'
import { isDoubleClick } from '../../lib/double-click.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { Evidence } from './Evidence.tsx'
import { InitiativeField, LongText } from './LeadFields.tsx'
import { RecordRoom, SaveRecord } from './RecordRoom.tsx'
import styles from './Sales.module.css'
import { useAgentOf } from './SalesAgentRoom.tsx'
import { FitBadge } from './SalesMarks.tsx'
import { SalesNotices } from './SalesNotices.tsx'
import { SuggestField } from './SuggestField.tsx'
import { useSalesEditor } from './sales-editor.ts'
import { useSalesFocus } from './sales-focus.ts'
import { salesCategories } from './sales-view.ts'

const RESEARCH =
  'Work this audience: find leads that match its criteria, cite the evidence for each, and save them.'
const STATUSES = [
  { value: 'active', label: 'Active' },
  { value: 'paused', label: 'Paused' },
]

function refusal({ title, category, subcategory }: SalesAudience) {
  if (!title.trim()) return 'Give this audience a name before saving.'
  return subcategory.trim() && !category.trim() ? 'Give the subcategory a category.' : null
}

/** Whom to look for and what to offer them. */
export function AudienceRoom({ detail }: { detail: SalesRecordDetail | null }) {
  const { data: overview } = useSales()
  const actions = useSalesActions()
  const [focus] = useSalesFocus(useWorkspace()?.workspaceId)
  const editor = useSalesEditor<SalesAudience>({
    record: detail && { id: detail.record.id, document: detail.record.document as SalesAudience },
    start: { ...emptySalesAudience(), ...focus },
    actions,
    refusal,
  })
  const agent = useSalesAgent()
  const selection = useAgentOf(detail?.talk)
  const { document, isNew, isDirty, change } = editor
  async function research() {
    const saved = isNew || isDirty ? await editor.save() : detail!.record
    if (!saved) return
    try {
      await agent.send({ recordId: saved.id, message: RESEARCH, ...selection })
    } catch (cause) {
      // A new audience stands at its own address by now.
      editor.setErrorAt(
        saved.id,
        failureMessage(cause, 'The Sales agent could not start. Retry from this record.'),
      )
    }
  }
  const categories = salesCategories(overview?.audiences ?? [])
  const subcategories = categories.find(({ name }) => name === document.category.trim())?.subcategories ?? []

  return (
    <RecordRoom
      talk={detail && { recordId: detail.record.id, talk: detail.talk }}
      noRoom="Create the audience to open the agent room."
      editor={editor}
      bar={
        <TopBar
          back={{ to: '/sales?tab=audiences', label: 'Back to Sales Studio' }}
          title={document.title || 'New audience'}
          right={
            <>
              {!isNew && isDirty && !actions.saving && <SaveState state="unsaved" />}
              {detail && (
                <LinkButton to={`/automations/new?salesRecordId=${encodeURIComponent(detail.record.id)}`}>
                  Schedule scout
                </LinkButton>
              )}
              <SaveRecord editor={editor} isAtWork={actions.saving} create="Create audience" />
            </>
          }
        >
          <Chip>Audience</Chip>
        </TopBar>
      }
      notices={<SalesNotices editor={editor} />}
    >
      <TextField
        label="Name"
        placeholder="Who this audience is"
        maxLength={200}
        autoFocus={isNew}
        value={document.title}
        onChange={event => change({ title: event.target.value })}
      />
      <div className={styles.fields}>
        <SelectField
          label="Status"
          value={document.status}
          options={STATUSES}
          onChange={status => change({ status: status as SalesAudience['status'] })}
        />
        <InitiativeField missionId={document.missionId} onChange={missionId => change({ missionId })} />
      </div>
      <Section label="Who and what">
        <div className={styles.fields}>
          <SuggestField
            label="Category"
            value={document.category}
            suggestions={categories.map(({ name }) => name)}
            onChange={category => change({ category })}
          />
          <SuggestField
            label="Subcategory"
            value={document.subcategory}
            suggestions={subcategories}
            onChange={subcategory => change({ subcategory })}
          />
        </div>
        <LongText
          label="Criteria"
          placeholder="Who qualifies, what signals to look for, who to leave out, where."
          value={document.brief}
          onChange={brief => change({ brief })}
        />
        <LongText
          label="Offer"
          placeholder="The concrete outcome you can credibly offer them."
          value={document.offer}
          onChange={offer => change({ offer })}
        />
        <LongText label="Notes" value={document.notes} onChange={notes => change({ notes })} />
        <p className={styles.research}>
          <Button
            takesFields
            disabled={actions.saving}
            busy={agent.sending}
            busyLabel="Research starting…"
            // Started within a moment, it would hear the same again.
            onClick={press => !isDoubleClick(press) && void research()}
          >
            Save and start research
          </Button>
        </p>
      </Section>
      <Evidence evidence={document.evidence} />
      {detail && <FoundLeads detail={detail} />}
    </RecordRoom>
  )
}

const FoundLeads = ({ detail: { record, related, pipeline } }: { detail: SalesRecordDetail }) => (
  <Section
    label="Leads"
    right={
      <LinkButton
        variant="quiet"
        size="small"
        to={`/sales?tab=leads&audience=${encodeURIComponent(record.id)}`}
      >
        Open in the lead table
      </LinkButton>
    }
  >
    {related.length === 0 ? (
      <Empty>No leads found for this audience yet.</Empty>
    ) : (
      <List columns="minmax(0, 140px) 88px">
        {related.map(lead => (
          <ListRow
            key={lead.id}
            to={`/sales/${encodeURIComponent(lead.id)}`}
            lead={<FitBadge fit={lead.fit} />}
            title={lead.title}
            quiet={lead.status === 'lost'}
            cells={[lead.source.label, lead.status === 'lost' ? 'Lost' : stageName(pipeline, lead.stageId)]}
          />
        ))}
      </List>
    )}
  </Section>
)
