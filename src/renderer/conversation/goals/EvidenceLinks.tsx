import { Link } from 'react-router'
import { useSessionDestinations } from '../../data/session-destinations.ts'
import { evidenceLabel, safeEvidenceHref, type WorkEvidence } from '../../data/work-items.model.ts'
import styles from './goals.module.css'

export function EvidenceLinks({ evidence }: { evidence: readonly WorkEvidence[] }) {
  const destinations = useSessionDestinations()
  return (
    <ul className={styles.links}>
      {evidence.map((row, index) => (
        <li key={index}>
          <EvidenceLink label={evidenceLabel(row)} href={safeEvidenceHref(row, destinations)} />
        </li>
      ))}
    </ul>
  )
}

/** `otherwise` says why its label leads nowhere. */
export function EvidenceLink({
  label,
  href,
  otherwise = '(unavailable)',
}: {
  label: string
  href: string | null
  otherwise?: string
}) {
  if (!href)
    return (
      <span className={styles.unavailable}>
        {label} {otherwise}
      </span>
    )
  if (href.startsWith('/')) return <Link to={href}>{label}</Link>
  return (
    <a href={href} target="_blank" rel="noopener noreferrer">
      {label}
    </a>
  )
}
