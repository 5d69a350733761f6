import { X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type ReactNode, useRef } from 'react'
import { IconButton } from '../Button.tsx'
import { useDismiss } from '../dismiss.ts'
import { useFocusReturn } from '../focus-return.ts'
import { focusGround } from '../opening-focus.ts'
import styles from './Drawer.module.css'

export interface DrawerProps {
  /** Its name, and its heading unless `title` says more. */
  label: string
  title?: ReactNode
  /** Beside the close button: links, a step to the next record. */
  right?: ReactNode
  /** In pixels; never wider than the place it lies over. */
  width?: number
  closeLabel?: string
  /** For what is read and put away: a press anywhere beside it closes it too. */
  closesOutside?: boolean
  /** It holds forms: Escape leaves a field that has something in it first. */
  keepsTyping?: boolean
  onClose(): void
  children: ReactNode
}

/**
 * Lies over the right side of the nearest positioned element, and leaves what is beside it usable. It is open for
 * as long as it is rendered; Escape closes it unless something lies above.
 */
export function Drawer(props: DrawerProps) {
  const { label, title = label, right, width = 360, closeLabel = `Close ${label.toLowerCase()}` } = props
  const { closesOutside = false, keepsTyping = false } = props
  const returnFocus = useFocusReturn()
  const drawer = useRef<HTMLDivElement>(null)
  // The library would close it only after the click, and with it what that click has just opened in its place.
  useDismiss(closesOutside, [drawer], props.onClose)
  return (
    <Dialog.Root open modal={false} onOpenChange={open => !open && props.onClose()}>
      <Dialog.Content
        ref={drawer}
        aria-label={label}
        aria-labelledby={undefined}
        aria-describedby={undefined}
        className={styles.drawer}
        style={{ width }}
        onFocusOutside={event => event.preventDefault()}
        onPointerDownOutside={event => event.preventDefault()}
        onEscapeKeyDown={event => {
          const field = document.activeElement
          if (!keepsTyping || !field?.matches('input, textarea') || !(field as HTMLInputElement).value) return
          event.preventDefault()
          field.closest<HTMLElement>('[role=dialog]')?.focus()
        }}
        onCloseAutoFocus={returnFocus}
        onOpenAutoFocus={focusGround}
      >
        <div className={styles.head}>
          <Dialog.Title asChild>
            <h2>{title}</h2>
          </Dialog.Title>
          {right}
          <IconButton label={closeLabel} onClick={props.onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </div>
        <div className={styles.body}>{props.children}</div>
      </Dialog.Content>
    </Dialog.Root>
  )
}
