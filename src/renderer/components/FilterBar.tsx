import { Search, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from './Button.tsx'
import styles from './FilterBar.module.css'

/** Search, selects and switches above a list or table; what it leaves over stands at its end, as "12 leads". */
export const FilterBar = ({ children, result }: { children: ReactNode; result?: ReactNode }) => (
  <div className={styles.bar}>
    {children}
    {result && (
      <span role="status" className={styles.result}>
        {result}
      </span>
    )}
  </div>
)

/** `label` is its name; the placeholder may say more about what is searched. Escape empties it. */
export function SearchField({
  label,
  placeholder = label,
  value,
  onChange,
  maxLength,
}: {
  label: string
  placeholder?: string
  value: string
  onChange(value: string): void
  maxLength?: number
}) {
  return (
    <search className={styles.search}>
      <Search size={14} aria-hidden="true" />
      <input
        aria-label={label}
        placeholder={placeholder}
        value={value}
        maxLength={maxLength}
        autoComplete="off"
        spellCheck={false}
        onChange={event => onChange(event.target.value)}
        onKeyDown={event => {
          if (event.key !== 'Escape' || !value || event.nativeEvent.isComposing) return
          event.preventDefault()
          event.stopPropagation()
          onChange('')
        }}
      />
      {value && (
        <IconButton label="Clear search" onClick={() => onChange('')}>
          <X aria-hidden="true" />
        </IconButton>
      )}
    </search>
  )
}
