import { useMemo } from 'react'
import { Link } from 'react-router'
import { useBuildSessions } from '../../data/builds.data.ts'
import { useMissions } from '../../data/mission-board.data.ts'
import { safeEvidenceHref, type WorkEvidence } from '../../data/work-items.model.ts'
import styles from './goals.module.css'

export function EvidenceLinks({ evidence }: { evidence: readonly WorkEvidence[] }) {
  const active = useBuildSessions()
  const completed = useBuildSessions(true)
  const missions = useMissions()
  const destinations = useMemo(
    () => ({
      buildIds: new Set([...active, ...completed].map(({ id }) => id)),
      missionIds: new Set(missions.map(({ id }) => id)),
    }),
    [active, completed, missions],
  )
  return (
    <ul className={styles.links}>
      {evidence.map((row, index) => (
        <li key={index}>
          <EvidenceLink label={row.label} href={safeEvidenceHref(row, destinations)} />
        </li>
      ))}
    </ul>
  )
}

function EvidenceLink({ label, href }: { label: string; href: string | null }) {
  if (!href) return <span className={styles.unavailable}>{label} (unavailable)</span>
  if (href.startsWith('/')) return <Link to={href}>{label}</Link>
  return (
    <a href={href} target="_blank" rel="noopener noreferrer">
      {label}
    </a>
  )
}
