import { Link } from 'react-router'
import { LinkButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import styles from './Cic.module.css'
import type { AttentionItem } from './overview.ts'

const KIND_LABEL: Record<AttentionItem['kind'], string> = {
  setup: 'Workspace setup',
  trouble: 'Needs attention',
  cx: 'Customer support',
  design: 'Design review',
  reply: 'Your reply',
  review: 'In review',
  task: 'Your task',
  blocked: 'Needs attention',
}

export const AttentionRow = ({ item }: { item: AttentionItem }) => (
  <li className={styles.item}>
    <div className={styles.words}>
      <p className={styles.about}>
        <Chip tone={item.tone}>{KIND_LABEL[item.kind]}</Chip>
        {item.context && item.context !== item.title && <span>{item.context}</span>}
      </p>
      <h3>{item.title}</h3>
      <div className={styles.detail}>
        <MarkdownLite md={item.detail} />
      </div>
      {item.parts?.map(({ id, title, href, actionLabel }) => (
        <p key={id}>
          <Link to={href} className={styles.all}>
            {title}: {actionLabel}
          </Link>
        </p>
      ))}
    </div>
    <LinkButton to={item.href}>{item.actionLabel}</LinkButton>
  </li>
)
