import { DropdownMenu } from 'radix-ui'
import type { ReactNode } from 'react'
import { classes } from './classes.ts'
import { FloatingPlace } from './FloatingPlace.tsx'
import floating from './floating.module.css'

export interface MenuProps {
  /** The button that opens it. */
  trigger: ReactNode
  children: ReactNode
}

/** What else can be done here. Arrows, first letters, Enter and Escape work as in any menu. */
export const Menu = ({ trigger, children }: MenuProps) => (
  <DropdownMenu.Root modal={false}>
    <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
    <DropdownMenu.Portal>
      <FloatingPlace>
        <DropdownMenu.Content align="end" sideOffset={4} collisionPadding={8} className={floating.menu}>
          {children}
        </DropdownMenu.Content>
      </FloatingPlace>
    </DropdownMenu.Portal>
  </DropdownMenu.Root>
)

export interface MenuItemProps {
  danger?: boolean
  onSelect(): void
  children: ReactNode
}

export const MenuItem = ({ danger, onSelect, children }: MenuItemProps) => (
  <DropdownMenu.Item className={classes(floating.item, danger && floating.danger)} onSelect={onSelect}>
    {children}
  </DropdownMenu.Item>
)
