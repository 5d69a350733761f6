/*
 * Lets the user choose a range of days in a popover and hands it over only on Apply. The calendar
 * works on a draft of its own: presets, the two end buttons and the days of the grid all change
 * that draft, and Cancel merely closes the popover. An empty `to` means that the end is still to
 * be chosen; until then Apply is disabled and the grid previews the range up to the hovered day.
 * Days are strings of year, month and day with leading zeros, so comparing them as text puts them
 * in order of time.
 */
import { type DateRange, dayLabel } from '@quorvane/operating-contracts'
import { CalendarDays, ChevronLeft, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { Button, IconButton } from '../Button.tsx'
import { nameWith } from '../name-with.ts'
import { PopoverPanel } from '../PopoverPanel.tsx'
import { Caret, StudioSelect } from '../StudioSelect.tsx'
import {
  addMonths,
  choose,
  type DraftRange,
  dayByKey,
  fullDate,
  MONTHS,
  monthLabel,
  monthStart,
  rangeLabel,
  WEEKDAYS,
  weeksOf,
} from './calendar.ts'
import styles from './DateRangePicker.module.css'

export interface DateRangePickerProps {
  value: DateRange
  /** Only when the founder applies a range. */
  onChange(range: DateRange): void
  /**
   * The labels serve as keys, so each must be different.
   */
  presets?: { label: string; value: DateRange }[]
  disabled?: boolean
  label?: string
  /** Nothing is chosen yet: `value` is only where the calendar opens. */
  isEmpty?: boolean
}

/** A range of whole days, both ends included. */
export function DateRangePicker(props: DateRangePickerProps) {
  const { value, onChange, presets = [], disabled, label = 'Reporting period', isEmpty } = props
  const [open, setOpen] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  // Without a choice the label stands in for the range, so the opening day in `value` isn't
  // mistaken for one.
  const shown = isEmpty ? label : rangeLabel(value)
  return (
    <PopoverPanel
      open={open}
      onOpenChange={setOpen}
      label={label}
      className={styles.panel!}
      trigger={
        <Button
          ref={trigger}
          disabled={disabled}
          aria-label={nameWith(label, shown)}
          title={shown}
          className={styles.trigger}
        >
          <CalendarDays size={15} aria-hidden="true" />
          {shown}
          <Caret />
        </Button>
      }
    >
      <Calendar
        label={label}
        value={value}
        presets={presets}
        onCancel={() => setOpen(false)}
        onApply={range => {
          // Before the new range disables it: nothing can be focused then.
          trigger.current?.focus()
          onChange(range)
          setOpen(false)
        }}
      />
    </PopoverPanel>
  )
}

interface CalendarProps {
  label: string
  /**
   * Read only as the starting state: a new value that arrives while the calendar is open doesn't
   * change the draft.
   */
  value: DateRange
  presets: { label: string; value: DateRange }[]
  onCancel(): void
  onApply(range: DateRange): void
}

/** Made anew at each opening: a draft that was given up is gone. */
function Calendar({ label, value, presets, onCancel, onApply }: CalendarProps) {
  // `next` names the end that is up for choosing; the hint and the pressed state of the two end
  // buttons follow it.
  const [draft, setDraft] = useState<DraftRange>({ range: value, next: 'from' })
  // Kept in the form that `monthStart` returns, because the grid compares it with the `monthStart`
  // of each day to mark those outside the month.
  const [month, setMonth] = useState(monthStart(value.from))
  const [focused, setFocused] = useState(value.from)
  const { range, next } = draft
  // Month and focused day change together. If only the month did, the focused day could be missing
  // from the grid, and Tab would find no day to stop at.
  const show = (day: string) => {
    setMonth(monthStart(day))
    setFocused(day)
  }
  // The way in for presets, end buttons and days alike: whatever changes the draft also brings the
  // matching day into view. The parameter hides the state of the same name, so callers pass the
  // complete new draft.
  const pick = (draft: DraftRange, day: string) => {
    setDraft(draft)
    show(day)
  }
  return (
    <>
      <h3>{label}</h3>
      {presets.length > 0 && (
        <fieldset aria-label="Quick ranges" className={styles.presets}>
          {presets.map(preset => (
            <Button
              key={preset.label}
              size="small"
              aria-pressed={preset.value.from === range.from && preset.value.to === range.to}
              onClick={() => pick({ range: preset.value, next: 'from' }, preset.value.from)}
            >
              {preset.label}
            </Button>
          ))}
        </fieldset>
      )}
      <div className={styles.ends}>
        {(['from', 'to'] as const).map(end => (
          <button
            key={end}
            type="button"
            aria-pressed={next === end}
            onClick={() => pick({ range, next: end }, range[end] || range.from)}
          >
            <span>{end === 'from' ? 'From' : 'Through'}</span>
            {range[end] ? dayLabel(range[end]) : 'Choose date'}
          </button>
        ))}
      </div>
      <MonthBar month={month} onShow={show} />
      <MonthGrid
        month={month}
        draft={draft}
        focused={focused}
        onFocusDay={setFocused}
        onShow={show}
        onPick={day => pick(choose(draft, day), day)}
      />
      <p aria-live="polite" className={styles.hint}>
        {next === 'to' ? 'Choose the end date.' : 'Choose the start date.'}
      </p>
      <div className={styles.actions}>
        <Button onClick={onCancel}>Cancel</Button>
        <Button variant="primary" disabled={!range.to} onClick={() => onApply(range)}>
          Apply
        </Button>
      </div>
    </>
  )
}

function MonthBar({ month, onShow }: { month: string; onShow(day: string): void }) {
  const [year = '', number = ''] = month.split('-')
  const thisYear = new Date().getFullYear()
  // The shown year always stays among the options, however far off it is. If this year is 2025 and
  // March 2024 is shown, the list runs from 2026 down to 1925, 102 entries; if 2030 is shown, it
  // begins there.
  const latest = Math.max(Number(year), thisYear + 1)
  const earliest = Math.min(Number(year), thisYear - 100)
  const years = Array.from({ length: latest - earliest + 1 }, (_, at) => String(latest - at))
  return (
    <div className={styles.months}>
      <IconButton label="Previous month" onClick={() => onShow(addMonths(month, -1))}>
        <ChevronLeft />
      </IconButton>
      <StudioSelect
        ariaLabel="Month"
        value={number}
        options={MONTHS}
        onChange={chosen => onShow(`${year}-${chosen}-01`)}
      />
      <StudioSelect
        ariaLabel="Year"
        value={year}
        options={years.map(one => ({ value: one, label: one }))}
        onChange={chosen => onShow(`${chosen}-${number}-01`)}
      />
      <IconButton label="Next month" onClick={() => onShow(addMonths(month, 1))}>
        <ChevronRight />
      </IconButton>
    </div>
  )
}

interface GridProps {
  month: string
  draft: DraftRange
  /** The one day that Tab reaches. */
  focused: string
  /**
   * Moves only the Tab stop. A day of a neighbouring month can thus take the focus without the
   * page turning under it.
   */
  onFocusDay(day: string): void
  /**
   * Turns to the month of the day and makes it the Tab stop, but leaves the draft alone.
   */
  onShow(day: string): void
  onPick(day: string): void
}

function MonthGrid({ month, draft: { range }, focused, onFocusDay, onShow, onPick }: GridProps) {
  const grid = useRef<HTMLTableElement>(null)
  // Stands in for the end of the range while `range.to` is empty; once both ends are set it has no
  // effect.
  const [hovered, setHovered] = useState<string | null>(null)
  // Tells the effect below that a key moved the day. As a ref it can be set and cleared without
  // another render.
  const byKey = useRef(false)
  // Runs after every render, because the button of the new day may exist only once its month has
  // been drawn. Without the flag, turning the month with the buttons above would pull the focus
  // into the grid.
  useLayoutEffect(() => {
    if (!byKey.current) return
    byKey.current = false
    grid.current?.querySelector<HTMLElement>(`[data-day="${focused}"]`)?.focus()
  })
  const today = new Date()
  // Built from local date parts, padded to match the day strings: 7 March 2025 becomes 2025-03-07.
  // A date in UTC could be a day off near midnight.
  const isToday = (day: string) =>
    day ===
    [today.getFullYear(), today.getMonth() + 1, today.getDate()]
      .map(part => String(part).padStart(2, '0'))
      .join('-')
  // Sorting lets the pointer go before the start: from 2025-03-10 with 2025-03-04 hovered, the
  // preview runs from the 4th to the 10th. With nothing hovered the empty string sorts first,
  // `start` is empty and no day is marked.
  const [start, end] = [range.from, range.to || hovered || ''].sort()
  const isPreviewed = (day: string) => Boolean(start && end) && day >= start! && day <= end!

  const onKeyDown = (day: string) => (press: KeyboardEvent) => {
    const next = dayByKey(day, press)
    // Keys that lead to no day keep their usual effect.
    if (!next) return
    press.preventDefault()
    // Must be set before `onShow`, whose render runs the effect that reads it.
    byKey.current = true
    // The pointer may still rest on a day, and its preview would otherwise stay while the keys
    // move elsewhere.
    setHovered(null)
    onShow(next)
  }
  return (
    <table
      ref={grid}
      aria-label={monthLabel(month)}
      className={styles.grid}
      onPointerLeave={() => setHovered(null)}
    >
      <thead>
        <tr>
          {WEEKDAYS.map(name => (
            <th key={name} scope="col" abbr={name}>
              {name.slice(0, 2)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {weeksOf(month).map(week => (
          <tr key={week[0]}>
            {week.map(day => (
              <td key={day} data-range={isPreviewed(day) ? '' : undefined}>
                <button
                  type="button"
                  data-day={day}
                  tabIndex={day === focused ? 0 : -1}
                  aria-label={fullDate(day)}
                  aria-pressed={Boolean(range.to) && day >= range.from && day <= range.to}
                  aria-current={isToday(day) ? 'date' : undefined}
                  data-edge={day === range.from || day === range.to ? '' : undefined}
                  data-outside={monthStart(day) === month ? undefined : ''}
                  onClick={() => {
                    // After a start is picked, the preview waits until the pointer enters another
                    // day.
                    setHovered(null)
                    // This also shows the month of the day, so a click on a day outside the month
                    // turns the page.
                    onPick(day)
                  }}
                  onFocus={() => onFocusDay(day)}
                  onPointerEnter={() => setHovered(day)}
                  onKeyDown={onKeyDown(day)}
                >
                  {Number(day.slice(8))}
                </button>
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
