import type { InboxItem } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import { useSearchParams } from 'react-router'
import { LinkButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { List } from '../../../components/list/List.tsx'
import { ListRow } from '../../../components/list/ListRow.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import { useInbox } from '../../../data/inbox.data.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import { CONNECT } from '../connect.ts'
import { INBOX_KIND_LABELS, INBOX_KINDS, inboxKind, inboxShown, inboxThreadPath } from './inbox.model.ts'
import styles from './inbox.module.css'

const ALL = 'all'
const KINDS = [
  { value: ALL, label: 'All' },
  ...INBOX_KINDS.map(value => ({ value, label: INBOX_KIND_LABELS[value] })),
]
const placeOf = ({ platform, label }: { platform: string; label: string }) =>
  `${socialPlatformName(platform)} · ${label}`

/** What people say to the company on its accounts. */
export function GrowthInbox() {
  const [query, setQuery] = useSearchParams()
  const { items, accounts, errors, connected, loading, error, retry } = useInbox()
  const kind = inboxKind(query.get('kind'))
  const accountId = query.get('account')
  const choose = (name: string, value: string) =>
    setQuery(
      known => {
        if (value === ALL) known.delete(name)
        else known.set(name, value)
        return known
      },
      { replace: true },
    )
  const shown = inboxShown(items, query)
  return (
    <section aria-label="Inbox" className={styles.inbox}>
      <div className={styles.filters}>
        <Tabs
          look="switch"
          label="Kind"
          tabs={KINDS}
          value={kind ?? ALL}
          onChange={value => choose('kind', value)}
        />
        {accounts.length > 1 && (
          <StudioSelect
            ariaLabel="Account"
            value={accountId ?? ALL}
            options={[
              { value: ALL, label: 'All accounts' },
              ...accounts.map(account => ({ value: account.id, label: placeOf(account) })),
            ]}
            onChange={value => choose('account', value)}
          />
        )}
      </div>
      {connected === false && (
        <Notice
          actions={
            <LinkButton size="small" to={CONNECT}>
              Connect an account
            </LinkButton>
          }
        >
          No social account is connected, so nothing new can come in and nothing can be answered.
        </Notice>
      )}
      {errors.map(text => (
        <Failed key={text} error={text} />
      ))}
      {loading && <LoadingIndicator label="Loading the inbox…" />}
      {error && <Failed error={error} retry={retry} />}
      {shown.length > 0 && (
        <List label="Threads" lines="two" columns="auto 190px">
          {shown.map(item => (
            <Row key={item.threadId} item={item} />
          ))}
        </List>
      )}
      {!loading && !error && !shown.length && <Empty>Nothing in the inbox.</Empty>}
    </section>
  )
}

const Row = ({ item }: { item: InboxItem }) => (
  <ListRow
    to={inboxThreadPath(item)}
    title={item.title}
    detail={item.preview}
    unread={item.waiting}
    cells={[
      <span key="state" className={styles.chips}>
        {item.waiting && <Chip tone="amb">Waiting</Chip>}
        {item.hasDraft && <Chip>Draft</Chip>}
        {item.leadId && <Chip>Lead</Chip>}
        {item.caseId && <Chip>Case</Chip>}
      </span>,
      <span key="place" className={styles.place}>
        <span>{placeOf({ platform: item.platform, label: item.accountLabel })}</span>
        <time dateTime={item.at}>{formatDateTime(item.at)}</time>
      </span>,
    ]}
  />
)
