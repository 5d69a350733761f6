import type { ReactNode } from 'react'
import styles from './SettingList.module.css'

export const SettingList = ({ children }: { children: ReactNode }) => (
  <ul className={styles.settings}>{children}</ul>
)

export interface SettingProps {
  label: ReactNode
  /** How it stands, or what it does, in one line. */
  note?: ReactNode
  failure?: string | null
  /** The one control, as a `Switch`, select or button. */
  children?: ReactNode
}

/** One row of settings: what it is about on the left, its control on the right. */
export const Setting = ({ label, note, failure, children }: SettingProps) => (
  <li>
    <div>
      {label}
      {note && <p className={styles.note}>{note}</p>}
      {failure && (
        <p className={styles.failure} role="alert">
          {failure}
        </p>
      )}
    </div>
    {children && <div className={styles.controls}>{children}</div>}
  </li>
)
