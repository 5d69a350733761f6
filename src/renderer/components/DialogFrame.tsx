import { Dialog } from 'radix-ui'
import type { ReactNode } from 'react'
import { classes } from './classes.ts'
import styles from './dialog.module.css'
import { useFocusReturn } from './focus-return.ts'

export interface DialogFrameProps {
  title: string
  description?: ReactNode
  wide?: boolean
  /** Asked by Escape and by a press on the scrim. */
  onDismiss(by: 'escape' | 'scrim'): void
  /** Puts the focus where it belongs at first; otherwise the first control has it. */
  onOpenAutoFocus?(event: Event): void
  children: ReactNode
}

/** What every dialog of the application is made of. It is open for as long as it is rendered. */
export function DialogFrame(props: DialogFrameProps) {
  const { title, description, wide, onDismiss, onOpenAutoFocus, children } = props
  const returnFocus = useFocusReturn()
  return (
    <Dialog.Root open>
      <Dialog.Portal>
        <Dialog.Overlay className={styles.scrim}>
          <Dialog.Content
            className={classes(styles.dialog, wide && styles.wide)}
            aria-modal="true"
            {...(!description && { 'aria-describedby': undefined })}
            onCloseAutoFocus={returnFocus}
            onOpenAutoFocus={onOpenAutoFocus}
            onEscapeKeyDown={() => onDismiss('escape')}
            onPointerDownOutside={() => onDismiss('scrim')}
          >
            <Dialog.Title className={styles.title}>{title}</Dialog.Title>
            {description && (
              <Dialog.Description asChild>
                <div className={styles.description}>{description}</div>
              </Dialog.Description>
            )}
            {children}
          </Dialog.Content>
        </Dialog.Overlay>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
