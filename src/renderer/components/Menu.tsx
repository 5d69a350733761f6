import { DropdownMenu } from 'radix-ui'
import type { ReactNode } from 'react'
import { classes } from './classes.ts'
import { FloatingPlace } from './FloatingPlace.tsx'
import floating from './floating.module.css'
import { KeyHint } from './KeyHint.tsx'

export interface MenuProps {
  /** The button that opens it. */
  trigger: ReactNode
  align?: 'start' | 'end'
  className?: string
  children: ReactNode
}

/** What else can be done here. Arrows, first letters, Enter and Escape work as in any menu. */
export const Menu = ({ trigger, align = 'end', className, children }: MenuProps) => (
  <DropdownMenu.Root modal={false}>
    <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
    <DropdownMenu.Portal>
      <FloatingPlace>
        <DropdownMenu.Content
          align={align}
          sideOffset={4}
          collisionPadding={8}
          className={classes(floating.menu, className)}
        >
          {children}
        </DropdownMenu.Content>
      </FloatingPlace>
    </DropdownMenu.Portal>
  </DropdownMenu.Root>
)

export interface MenuItemProps {
  icon?: ReactNode
  /** Its shortcut, as "⌘K". */
  keys?: string
  danger?: boolean
  disabled?: boolean
  onSelect(): void
  children: ReactNode
}

export const MenuItem = ({ icon, keys, danger, disabled, onSelect, children }: MenuItemProps) => (
  <DropdownMenu.Item
    className={classes(floating.item, danger && floating.danger)}
    disabled={disabled}
    onSelect={onSelect}
  >
    {icon}
    {children}
    {keys && <KeyHint keys={keys} />}
  </DropdownMenu.Item>
)

export const MenuRule = () => <DropdownMenu.Separator className={floating.rule} />
