import { FileText } from 'lucide-react'
import { useArtifact } from '../artifacts.data.ts'
import type { PlanReading } from '../room/overlays.ts'
import { StreamLine } from '../room/StreamLine.tsx'
import { VersionsLink } from './PlanDrafts.tsx'
import { PlanExcerpt, ReadWhole } from './PlanExcerpt.tsx'
import styles from './plan.module.css'

/** A note or analysis that the agent keeps beside the plan. */
export function WorkingDocument({
  artifactId,
  onRead,
}: {
  artifactId: string
  onRead(reading: PlanReading): void
}) {
  const { artifact } = useArtifact(artifactId)
  const read = () => onRead({ artifactId, label: 'Document' })
  return (
    <StreamLine icon={<FileText />} kind="Document" title={artifact?.title ?? 'Loading…'}>
      {artifact && (
        <>
          <PlanExcerpt content={artifact.content} onRead={read} />
          <div className={styles.links}>
            <ReadWhole thing="document" onRead={read} />
            <VersionsLink artifactId={artifactId} />
          </div>
        </>
      )}
    </StreamLine>
  )
}
