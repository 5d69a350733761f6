import { Plus, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton } from '../../../components/Button.tsx'
import { BareInput } from '../../../components/fields/TextField.tsx'
import styles from './Pipeline.module.css'

export const Row = ({ children }: { children: ReactNode }) => <div className={styles.row}>{children}</div>

export const NameInput = ({
  onChange,
  ...input
}: {
  label: string
  value: string
  placeholder?: string
  onChange(name: string): void
}) => (
  <BareInput
    {...input}
    className={styles.name}
    maxLength={80}
    onChange={event => onChange(event.target.value)}
  />
)

export const RemoveButton = (props: { name: string; disabled?: boolean; onClick(): void }) => (
  <IconButton label={`Remove ${props.name}`} disabled={props.disabled} onClick={props.onClick}>
    <X aria-hidden="true" />
  </IconButton>
)

export const AddButton = (props: { disabled: boolean; onClick(): void; children: ReactNode }) => (
  <Button size="small" variant="quiet" addsFields disabled={props.disabled} onClick={props.onClick}>
    <Plus aria-hidden="true" />
    {props.children}
  </Button>
)
