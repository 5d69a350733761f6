import type { AttachmentDetail } from '@quorvane/api-server'
import { ExpandableImage } from '../../components/ExpandableImage.tsx'
import { mediaSrc } from '../../lib/media-files.ts'
import styles from './attachments.module.css'

/** The files of a sent message. One without details is shown as the image that it most likely is. */
export function SavedAttachments({
  ids = [],
  details = [],
  align = 'start',
}: {
  ids?: readonly string[] | undefined
  details?: readonly AttachmentDetail[] | undefined
  align?: 'start' | 'end'
}) {
  if (ids.length === 0) return null
  return (
    <div className={styles.saved} data-align={align}>
      {ids.map(id => {
        const detail = details.find(one => one.id === id)
        return detail && !detail.mimeType.startsWith('image/') ? (
          <a key={id} href={mediaSrc(id)} download={detail.title} className={styles.download}>
            <span className={styles.tile}>FILE</span>
            <span className={styles.name}>{detail.title}</span>
          </a>
        ) : (
          <ExpandableImage
            key={id}
            src={mediaSrc(id)}
            alt={detail?.title || 'Attached screenshot'}
            loading="lazy"
            className={styles.image}
          />
        )
      })}
    </div>
  )
}
