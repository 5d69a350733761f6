import { Popover } from 'radix-ui'
import type { ReactNode } from 'react'
import { classes } from './classes.ts'
import floating from './floating.module.css'
import { focusGround } from './opening-focus.ts'

export interface PopoverPanelProps {
  /** The button that opens it. */
  trigger: ReactNode
  /** Its name, as a dialog. */
  label: string
  side?: 'top' | 'bottom'
  align?: 'start' | 'end'
  /** Pixels between it and its button. */
  gap?: number
  /** Its width and inner space. */
  className?: string
  /** Only where something inside closes it. */
  open?: boolean
  onOpenChange?(open: boolean): void
  /** Escape closes it, unless this prevents the default for something nearer. */
  onEscapeKeyDown?(press: KeyboardEvent): void
  children: ReactNode
}

/** In a list that one moves through by the arrows, they lead on from the entry that is chosen. */
function focusChosen(opening: Event) {
  focusGround(opening)
  const panel = opening.currentTarget as HTMLElement
  panel.querySelector<HTMLElement>('[data-stop][aria-current=true]')?.focus()
}

/** A small panel that belongs to one button, for what is looked at or set in a moment. For commands take a `Menu`. */
export const PopoverPanel = (props: PopoverPanelProps) => (
  <Popover.Root open={props.open} onOpenChange={props.onOpenChange}>
    <Popover.Trigger asChild>{props.trigger}</Popover.Trigger>
    <Popover.Portal>
      <Popover.Content
        side={props.side}
        align={props.align ?? 'end'}
        sideOffset={props.gap ?? 8}
        collisionPadding={12}
        onEscapeKeyDown={props.onEscapeKeyDown}
        onOpenAutoFocus={focusChosen}
        aria-label={props.label}
        className={classes(floating.popover, props.className)}
      >
        {props.children}
      </Popover.Content>
    </Popover.Portal>
  </Popover.Root>
)
