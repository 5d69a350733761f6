import { LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { type AudienceRecord, audienceTitle, salesLabel } from '../../data/sales.model.ts'
import { counted } from '../../lib/counted.ts'
import { AudiencesChat } from './AudiencesChat.tsx'
import styles from './Sales.module.css'
import { byText, type Lead } from './sales-view.ts'

const headingOf = ({ document: { category, subcategory } }: AudienceRecord) =>
  [category, subcategory].filter(Boolean).join(' · ')

/** By category; those without one come last. */
function audienceGroups(audiences: readonly AudienceRecord[]) {
  const unfiled = (audience: AudienceRecord) => Number(!audience.document.category)
  const sorted = [...audiences].sort(
    (one, other) => unfiled(one) - unfiled(other) || byText(headingOf(one), headingOf(other)),
  )
  const groups = new Map<string, AudienceRecord[]>()
  for (const audience of sorted)
    groups.set(headingOf(audience), [...(groups.get(headingOf(audience)) ?? []), audience])
  return [...groups]
}

/** Whom the company looks for, and the agent with whom to work them out. */
export function SalesAudiences(props: { audiences: readonly AudienceRecord[]; leads: readonly Lead[] }) {
  const { audiences, leads } = props
  const isFiled = audiences.some(({ document }) => document.category)
  const found = (id: string) => leads.filter(lead => !lead.archived && lead.audienceId === id).length
  return (
    <div className={styles.audiences}>
      <Section
        label="Audiences"
        right={
          <LinkButton size="small" to="/sales/new?kind=audience">
            New audience
          </LinkButton>
        }
      >
        {audiences.length === 0 && <Empty>No audiences yet.</Empty>}
        {audienceGroups(audiences).map(([heading, group]) => (
          <div key={heading} className={styles.group}>
            {isFiled && <h3>{heading || 'No category'}</h3>}
            <List lines="wrapped" columns="64px 64px">
              {group.map(audience => {
                const { offer, brief, status } = audience.document
                return (
                  <ListRow
                    key={audience.id}
                    to={`/sales/${encodeURIComponent(audience.id)}`}
                    title={audienceTitle(audience)}
                    detail={offer || brief || 'Criteria not written yet'}
                    cells={[
                      counted(found(audience.id), 'lead'),
                      <Chip key="status" tone={status === 'active' ? 'ok' : 'mut'}>
                        {salesLabel(status)}
                      </Chip>,
                    ]}
                  />
                )
              })}
            </List>
          </div>
        ))}
      </Section>
      <AudiencesChat />
    </div>
  )
}
