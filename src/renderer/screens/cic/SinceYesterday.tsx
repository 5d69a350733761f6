import { Link } from 'react-router'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { formatDateTime } from '../../lib/dates.ts'
import styles from './Cic.module.css'
import type { News } from './news.ts'

const SHOWN = 5

export const SinceYesterday = ({ news }: { news: readonly News[] }) => (
  <Section
    label="Since yesterday"
    right={
      <Link to="/notifications" className={styles.all}>
        All notifications
      </Link>
    }
  >
    {news.length === 0 ? (
      <Empty>Nothing changed since yesterday.</Empty>
    ) : (
      <List lines="wrapped">
        {news.slice(0, SHOWN).map(({ id, title, detail, to, at }) => (
          <ListRow key={id} to={to} title={title} detail={detail} cells={[formatDateTime(at)]} />
        ))}
      </List>
    )}
  </Section>
)
