import type { ConversationAttachment } from '@shared/studio/project.ts'
import { useRef } from 'react'
import { ExpandableImage } from '../../../components/ExpandableImage.tsx'
import { useCameInSight } from '../../../components/in-sight.ts'
import { hasPreview } from '../../../conversation/attachments/file-kinds.ts'
import styles from './conversation.module.css'
import { useMessageImage } from './messages.data.ts'

/** Read once it comes near what can be seen: a conversation may hold a hundred. */
export function MessageImage({ projectId, image }: { projectId: string; image: ConversationAttachment }) {
  const place = useRef<HTMLDivElement>(null)
  const { data, error } = useMessageImage(projectId, image.sha256, useCameInSight(place))
  const src = hasPreview({ name: image.name, type: image.mediaType }) ? data : null
  if (src) return <ExpandableImage src={src} alt={image.name} className={styles.image} />
  if (src === null || error) return <p className={styles.note}>{image.name} · Image unavailable</p>
  return <div ref={place} role="img" aria-label={image.name} className={styles.imageToCome} />
}
