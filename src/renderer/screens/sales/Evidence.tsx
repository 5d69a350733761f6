import type { SalesLead } from '@quorvane/api-server'
import { ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { Section } from '../../components/Section.tsx'
import { formatDate } from '../../lib/dates.ts'
import styles from './Sales.module.css'

/** Opens in the founder's browser. Agents and founders write these addresses: only the web is followed. */
export function OutsideLink({ to, children }: { to: string; children?: ReactNode }) {
  const words = children ?? to.replace(/^https?:\/\//i, '')
  if (!/^https?:\/\//i.test(to)) return words
  return (
    <a href={to} target="_blank" rel="noopener noreferrer" className={styles.outside}>
      {words}
      <ExternalLink size={12} aria-hidden="true" />
    </a>
  )
}

/** Where an agent saw what it says of a lead or audience. */
export const Evidence = ({
  evidence,
  label = 'Source evidence',
}: {
  evidence: SalesLead['evidence']
  label?: string
}) =>
  evidence.length > 0 && (
    <Section label={label}>
      <ul className={styles.evidence}>
        {evidence.map(({ url, label, observedAt, excerpt }, at) => (
          <li key={at}>
            <p>
              <OutsideLink to={url}>{label || url}</OutsideLink>{' '}
              <span className={styles.dim}>{formatDate(observedAt)}</span>
            </p>
            {excerpt && <blockquote>{excerpt}</blockquote>}
            {label && <p className={styles.address}>{url}</p>}
          </li>
        ))}
      </ul>
    </Section>
  )
