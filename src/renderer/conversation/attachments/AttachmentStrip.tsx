import { X } from 'lucide-react'
import { ExpandableImage } from '../../components/ExpandableImage.tsx'
import styles from './attachments.module.css'
import { hasPreview } from './file-kinds.ts'
import type { StagedAttachment } from './stage-files.ts'

export function AttachmentStrip({
  shots,
  errors = [],
  onRemove,
}: {
  shots: readonly StagedAttachment[]
  errors?: readonly string[]
  onRemove(url: string): void
}) {
  if (shots.length === 0 && errors.length === 0) return null
  return (
    <div className={styles.strip}>
      {shots.length > 0 && (
        <ul className={styles.files}>
          {shots.map(({ file, url, image }) => (
            <li key={url} className={styles.file}>
              {image && hasPreview(file) ? (
                <ExpandableImage
                  src={url}
                  alt={file.name || 'Attached screenshot'}
                  className={styles.thumb}
                />
              ) : (
                <span className={styles.tile}>FILE</span>
              )}
              <span className={styles.name} title={file.name}>
                {file.name}
              </span>
              <button
                type="button"
                aria-label={`Remove ${file.name}`}
                className={styles.remove}
                onClick={() => onRemove(url)}
              >
                <X size={13} aria-hidden="true" />
              </button>
            </li>
          ))}
        </ul>
      )}
      {errors.length > 0 && (
        <div role="alert" className={styles.errors}>
          {errors.map((line, index) => (
            <p key={index}>{line}</p>
          ))}
        </div>
      )}
    </div>
  )
}
