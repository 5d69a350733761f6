// Panes that stay while their content changes: what waits on the left, the work in the middle, the chosen thing on the
// right. Length is time, so the week can be read without its numbers.
import { ChevronLeft, ChevronRight, Plus } from 'lucide-react'
import { Window } from '../lib/window.tsx'
import './Week.css'

/**
 * Pixels for an hour. Hour labels, jobs and the line for the present time share this scale, so
 * they stay aligned when it changes.
 */
const HOUR = 70
/**
 * The hour at the top edge of the columns. It is subtracted from each time before scaling, so a
 * job at 8.5 starts half an hour, or 35 pixels, down.
 */
const OPENS = 8

/**
 * Times are decimal hours: 11.25 is a quarter past eleven, and 0.75 lasts 45 minutes. An open
 * entry is a free slot, drawn like a job but with a class of its own.
 */
interface Job {
  from: number
  hours: number
  who: string
  what?: string
  open?: true
}

/**
 * The start serves as the React key, so no two jobs of a day may begin at the same time. The text
 * about free time is written by hand and not worked out from the jobs, so both have to be changed
 * together.
 */
const DAYS: { name: string; left: string; today?: true; jobs: Job[] }[] = [
  {
    name: 'Mon 9',
    left: 'full',
    jobs: [
      { from: 8.5, hours: 2, who: 'R. Osei', what: 'Wheel build' },
      { from: 11, hours: 1.5, who: 'T. Hale', what: 'Creak' },
      { from: 14, hours: 3, who: 'City post', what: '4 cargo bikes' },
    ],
  },
  {
    name: 'Tue 10',
    left: '1 h free',
    jobs: [
      { from: 8.5, hours: 4, who: 'City post', what: '4 cargo bikes' },
      { from: 14, hours: 1, who: 'L. Wen', what: 'Cassette' },
      { from: 15, hours: 2, who: 'A. van der Berg-Nieuwenhuis', what: 'Yearly service' },
    ],
  },
  { name: 'Wed 11', left: '3 h free', jobs: [{ from: 9, hours: 2, who: 'S. Ito', what: 'Fork' }, { from: 13, hours: 2, who: 'Free', open: true }] },
  {
    name: 'Thu 12',
    left: '45 min free',
    today: true,
    jobs: [
      { from: 8.5, hours: 1, who: 'M. Kowalczyk', what: 'Spokes' },
      { from: 10, hours: 1.25, who: 'J. Adeyemi', what: 'Brake bleed' },
      { from: 11.25, hours: 0.75, who: 'Fr. O’Shaughnessy' },
      { from: 14, hours: 1.5, who: 'L. Wen', what: 'Child seat' },
    ],
  },
  { name: 'Fri 13', left: '5 h free', jobs: [{ from: 9, hours: 1, who: 'P. Raman', what: 'Chain' }] },
]

const WAITING = [
  { what: 'Commuter, rear brake rubs', who: 'H. Lindqvist, half an hour' },
  { what: 'Tandem, yearly service', who: 'The Okafors, 3 hours' },
  { what: 'Child’s bike, 16 inch', who: 'No phone number' },
]

/**
 * Turns decimal hours into a clock time: 11.25 gives 11 and 0.25 × 60 = 15, so "11:15", and 14
 * gives "14:00" through the padding. Minutes aren't rounded; the quarter and half hours used here
 * come out whole.
 */
const clock = (hours: number) => `${Math.floor(hours)}:${String((hours % 1) * 60).padStart(2, '0')}`

/**
 * The choice is fixed rather than kept in state: the inspector's text is written out, and the job
 * whose name equals "J. Adeyemi" is marked as pressed. Showing another job means changing both
 * places.
 */
export default function Week() {
  // The days are mapped twice, heads first and columns after, and the shared array keeps both in
  // the same order. The job at 10 for 1.25 hours gets top 2 × 70 + 1 = 141 and height 87.5 - 3 =
  // 84.5, which leaves three pixels before the next at 228.5. The line for now, at 10.95, lies at
  // 206.5, inside that job. Nine labels run from 9:00 at 70 to 17:00 at 630.
  return (
    <Window
      title="9 to 13 March"
      tools={
        <>
          <button type="button" aria-label="Week before"><ChevronLeft size={16} /></button>
          <button type="button">Today</button>
          <button type="button" aria-label="Week after"><ChevronRight size={16} /></button>
          <button type="button"><Plus size={16} aria-hidden /> Repair</button>
        </>
      }
      sidebar={
        <section className="waiting">
          <h2 className="text-rowtitle">Waiting for a day</h2>
          <ul>
            {WAITING.map(({ what, who }) => (
              <li key={what}>
                {what}
                <span>{who}</span>
              </li>
            ))}
          </ul>
        </section>
      }
      inspector={
        <section className="chosen">
          <h2 className="text-rowtitle">Brake bleed, front and rear</h2>
          <p>Jonas Adeyemi</p>
          <dl>
            <dt>On the stand since</dt>
            <dd>10:05, by Nele</dd>
            <dt>Promised for</dt>
            <dd>11:15 today</dd>
            <dt>Price</dt>
            <dd>€64, agreed yesterday</dd>
          </dl>
          <button type="button">Needs more time</button>
          <button type="button">Ready, tell Jonas</button>
        </section>
      }
      status={
        <>
          <span>Moved T. Hale to Monday 11:00</span>
          <span>
            <kbd>⌘Z</kbd> Take back
          </span>
        </>
      }
    >
      <div className="week">
        <div className="day corner" />
        {DAYS.map(({ name, left, today }) => (
          <div key={name} className={today ? 'day today' : 'day'}>
            <strong>{name}</strong>
            <span>{left}</span>
          </div>
        ))}
        <div className="hours">
          {Array.from({ length: 9 }, (_, index) => (
            <span key={index} style={{ top: (index + 1) * HOUR }}>
              {OPENS + index + 1}:00
            </span>
          ))}
        </div>
        {DAYS.map(({ name, today, jobs }) => (
          <div key={name} className="column">
            {today && <div className="now" style={{ top: (10.95 - OPENS) * HOUR }} />}
            {jobs.map(({ from, hours, who, what, open }) => (
              <button
                type="button"
                key={from}
                className={open ? 'job open' : 'job'}
                aria-pressed={who === 'J. Adeyemi'}
                aria-label={`${who}, ${clock(from)}`}
                style={{ top: (from - OPENS) * HOUR + 1, height: hours * HOUR - 3 }}
              >
                <strong>{who}</strong>
                {what && <span>{what}</span>}
              </button>
            ))}
          </div>
        ))}
      </div>
    </Window>
  )
}
