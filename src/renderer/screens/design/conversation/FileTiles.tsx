import { attachmentKindLabel, isImageMediaType } from '@shared/studio/attachment-kinds.ts'
import type { StudioAttachment } from '@shared/studio/generation.ts'
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { ExpandableImage } from '../../../components/ExpandableImage.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { hasPreview, SAVE_AS_JPEG } from '../../../conversation/attachments/file-kinds.ts'
import { isDoubleClick } from '../../../lib/double-click.ts'
import styles from './conversation.module.css'

interface RemovableProps {
  label: string
  disabled: boolean
  onRemove(): void
  children?: ReactNode
}

/** Something that goes along with the next message. */
export const Removable = ({ label, disabled, onRemove, children }: RemovableProps) => (
  <li className={styles.file}>
    {children}
    <span title={label}>{label}</span>
    <button
      type="button"
      aria-label={`Remove ${label}`}
      disabled={disabled}
      onClick={press => !isDoubleClick(press) && onRemove()}
    >
      <X size={13} aria-hidden="true" />
    </button>
  </li>
)

const isShown = ({ name, mediaType }: StudioAttachment) => hasPreview({ name, type: mediaType })

export function FileTiles({
  files,
  disabled,
  onRemove,
}: {
  files: readonly StudioAttachment[]
  disabled: boolean
  onRemove(file: StudioAttachment): void
}) {
  if (files.length === 0) return null
  return (
    <>
      {/* Taken all the same, such a photo is seen neither by the founder nor by the designer. */}
      {!files.every(isShown) && <Notice tone="amb">{SAVE_AS_JPEG}</Notice>}
      <ul aria-label="Attached files" className={styles.files}>
        {files.map((file, index) => (
          <Removable key={index} label={file.name} disabled={disabled} onRemove={() => onRemove(file)}>
            {isImageMediaType(file.mediaType) && isShown(file) ? (
              <ExpandableImage src={file.dataUrl} alt={file.name} className={styles.thumb} />
            ) : (
              <span className={styles.kind}>{attachmentKindLabel(file.mediaType)}</span>
            )}
          </Removable>
        ))}
      </ul>
    </>
  )
}
