import { X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import type { SyntheticEvent } from 'react'
import { IconButton } from './Button.tsx'
import { useFocusReturn } from './focus-return.ts'
import styles from './image.module.css'

const stay = (event: SyntheticEvent) => event.stopPropagation()

/** One image over the whole window. What happens in it stays in it: it may stand above a popover or a canvas. */
export function ImageLightbox({ src, alt, onClose }: { src: string; alt: string; onClose(): void }) {
  const returnFocus = useFocusReturn()
  return (
    <Dialog.Root open onOpenChange={open => !open && onClose()}>
      <Dialog.Portal>
        <Dialog.Content
          className={styles.lightbox}
          aria-modal="true"
          aria-label={alt || 'Image preview'}
          aria-labelledby={undefined}
          aria-describedby={undefined}
          onCloseAutoFocus={returnFocus}
          onEscapeKeyDown={event => event.stopPropagation()}
          onKeyDown={stay}
          onPointerDown={stay}
          onMouseDown={stay}
          onClick={event => {
            event.stopPropagation()
            if (event.target === event.currentTarget) onClose()
          }}
        >
          <Dialog.Title className="only-read-aloud">{alt || 'Image preview'}</Dialog.Title>
          <img src={src} alt={alt} className={styles.large} />
          {alt && <p className={styles.caption}>{alt}</p>}
          <IconButton label="Close image preview" className={styles.close} onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
