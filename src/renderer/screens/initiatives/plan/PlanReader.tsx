import { Link } from 'react-router'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Drawer } from '../../../components/layout/Drawer.tsx'
import { ExactText } from '../../../components/markdown/ExactText.tsx'
import { useArtifact } from '../artifacts.data.ts'
import type { PlanReading } from '../room/overlays.ts'
import styles from './plan.module.css'

/** A whole plan over the room, which stays open beneath. */
export const PlanReader = ({ reading, onClose }: { reading: PlanReading; onClose(): void }) =>
  'artifactId' in reading ? (
    <LiveReading {...reading} onClose={onClose} />
  ) : (
    <Reading {...reading} onClose={onClose} />
  )

/** Follows what the agent saves while it is being read. */
function LiveReading({
  artifactId,
  label = 'Plan draft',
  onClose,
}: {
  artifactId: string
  label?: string
  onClose(): void
}) {
  const { artifact } = useArtifact(artifactId)
  const link = { to: `/artifacts/${encodeURIComponent(artifactId)}`, label: 'Versions' }
  return (
    <Reading
      label={label}
      title={artifact?.title ?? 'Plan'}
      text={artifact?.content ?? null}
      link={link}
      onClose={onClose}
    />
  )
}

interface ReadingProps {
  label: string
  title: string
  text: string | null
  link: { to: string; label: string }
  onClose(): void
}

const Reading = ({ label, title, text, link, onClose }: ReadingProps) => (
  <Drawer
    label="Plan"
    width={760}
    closesOutside
    onClose={onClose}
    title={
      <span title={title}>
        <span className={styles.label}>{label}</span> {title}
      </span>
    }
    right={
      <Link to={link.to} className={styles.link}>
        {link.label}
      </Link>
    }
  >
    {text === null ? <LoadingIndicator label="Loading…" /> : <ExactText md={text} />}
  </Drawer>
)
