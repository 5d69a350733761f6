/*
 * Shows one design result in a modal dialog with its canvas, status and approval. The parent
 * mounts it to open it and unmounts it in `onClose`. Asking for changes takes two steps:
 * `requestChanges` notes the wish and closes, and only when the dialog gives up the focus is
 * `onRequestChanges` called. The color mode is held here and shared by the toggle and the canvas.
 */
import { X } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { useRef, useState } from 'react'
import { Button, IconButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { useFocusReturn } from '../../../components/focus-return.ts'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { counted } from '../../../lib/counted.ts'
import { DesignCanvas } from './DesignCanvas.tsx'
import {
  type Approval,
  ApprovalFailure,
  ApproveDesign,
  DesignScreens,
  LeftInStudio,
} from './DesignScreens.tsx'
import { designStatus } from './design-status.ts'
import { useInitiativeDesignScreens } from './designs.data.ts'
import styles from './designs.module.css'
import { type Mode, ScreenMode } from './ScreenMode.tsx'

interface DesignViewerProps extends Approval {
  job: InitiativeDesignJob
  superseded: boolean
  /**
   * The screen that the canvas looks at first; null shows all of them.
   */
  focus: string | null
  onRequestChanges(): void
  onClose(): void
}

/** One design result at full size, over the room. */
export function DesignViewer(props: DesignViewerProps) {
  // The rest keeps the `Approval` props together for the footer. Its `toComposer` is overridden
  // there by `requestChanges`, because the composer cannot be focused while the dialog is open.
  const { job, superseded, focus, onRequestChanges, onClose, ...approval } = props
  const read = useInitiativeDesignScreens(job.jobId)
  const [mode, setMode] = useState<Mode>('light')
  const returnFocus = useFocusReturn()
  // A ref, since it is read once more while the dialog closes and changes nothing that is drawn.
  const asksForChanges = useRef(false)
  const { screens } = read
  const status = designStatus(job, superseded)
  const requestChanges = () => {
    asksForChanges.current = true
    onClose()
  }
  // Always open while mounted. Radix reports Escape and presses outside through `onOpenChange`,
  // and these go to the parent as a close.
  return (
    <Dialog.Root open onOpenChange={open => !open && onClose()}>
      <Dialog.Overlay className={styles.scrim} />
      <Dialog.Content
        aria-modal="true"
        aria-label={`Design screens: ${job.title}`}
        aria-labelledby={undefined}
        aria-describedby={undefined}
        className={styles.viewer}
        onOpenAutoFocus={event => {
          // Radix would focus the first control. The dialog itself takes the focus instead, and
          // nothing scrolls for it.
          event.preventDefault()
          ;(event.currentTarget as HTMLElement).focus({ preventScroll: true })
        }}
        // Only now the room's composer can take the focus.
        onCloseAutoFocus={event => {
          // An ordinary close hands the focus back through `useFocusReturn`. After a request for
          // changes that would compete with the composer, so the default is prevented and the
          // caller moves the focus.
          if (!asksForChanges.current) return returnFocus(event)
          event.preventDefault()
          onRequestChanges()
        }}
      >
        <header className={styles.head}>
          <span className={styles.kind}>Design</span>
          <Dialog.Title asChild>
            <h2 title={job.title}>{job.title}</h2>
          </Dialog.Title>
          {screens.length > 0 && <span className={styles.count}>{counted(screens.length, 'screen')}</span>}
          <ScreenMode screens={screens} mode={mode} onChange={setMode} />
          <Chip tone={status.tone}>{status.label}</Chip>
          <IconButton label="Close design screens" onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
        <div className={styles.body}>
          <DesignScreens read={read}>
            <DesignCanvas screens={screens} mode={mode} focus={focus} />
          </DesignScreens>
        </div>
        <footer className={styles.viewerFoot}>
          <LeftInStudio job={job} {...approval} toComposer={requestChanges} />
          <ApprovalFailure {...approval} />
          <Button onClick={requestChanges}>Request changes</Button>
          <ApproveDesign {...approval} />
        </footer>
      </Dialog.Content>
    </Dialog.Root>
  )
}
