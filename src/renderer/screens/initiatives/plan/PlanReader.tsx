import { Link } from 'react-router'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Drawer } from '../../../components/layout/Drawer.tsx'
import { ExactText } from '../../../components/markdown/ExactText.tsx'
import { Notice } from '../../../components/Notice.tsx'
import type { QueueItem } from '../../../data/decision-queue.model.ts'
import { useArtifact } from '../artifacts.data.ts'
import type { PlanReading } from '../room/overlays.ts'
import styles from './plan.module.css'
import { readNow } from './proposed-reading.ts'

/** A whole plan over the room, which stays open beneath: what is accepted there is what stands here. */
export const PlanReader = ({
  reading,
  waiting,
  onClose,
}: {
  reading: PlanReading
  waiting: readonly QueueItem[]
  onClose(): void
}) =>
  'artifactId' in reading ? (
    <LiveReading {...reading} onClose={onClose} />
  ) : (
    <Reading {...readNow(reading, waiting)} onClose={onClose} />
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
  /** What has become of it since it was opened. */
  news?: string | null
  onClose(): void
}

const Reading = ({ label, title, text, link, news, onClose }: ReadingProps) => (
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
    {news && (
      <div className={styles.news}>
        <Notice tone="amb">{news}</Notice>
      </div>
    )}
    {text === null ? <LoadingIndicator label="Loading…" /> : <ExactText md={text} />}
  </Drawer>
)
