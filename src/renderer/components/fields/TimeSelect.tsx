import { formatClock, QUARTER_HOURS } from '../../lib/clock.ts'
import { StudioSelect } from '../StudioSelect.tsx'
import styles from './fields.module.css'

/** A saved time off the quarter hour stays one of the choices. */
export function TimeSelect({
  value,
  onChange,
  options = QUARTER_HOURS,
}: {
  value: string
  onChange(time: string): void
  options?: readonly string[]
}) {
  const times = options.includes(value) ? options : [...options, value].sort()
  return (
    <StudioSelect
      fullWidth
      ariaLabel="Time"
      className={styles.select!}
      value={value}
      onChange={onChange}
      options={times.map(time => ({ value: time, label: formatClock(time) }))}
    />
  )
}
