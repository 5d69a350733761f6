// A list that is worked from top to bottom: grouped by when, the time in a column of its own, one state a row.
import { Bike, CalendarDays, Plus, Search, Wrench } from 'lucide-react'
import { Phone, Tabs } from '../lib/phone.tsx'
import './Repairs.css'

/**
 * Within a day the time is the React key, so it must not repeat there. The text beside the day is
 * written by hand and not counted from the rows. A tone adds a class to the state, as with the
 * late and the current repair; rows without one keep the plain look.
 */
const GROUPS = [
  {
    day: 'Today',
    left: '5 of 8 left',
    repairs: [
      { time: '8:30', who: 'Marta Kowalczyk', what: 'Rear wheel, 3 spokes', state: 'Late', tone: 'late' },
      { time: '10:00', who: 'Jonas Adeyemi', what: 'Brake bleed, front and rear', state: 'On the stand', tone: 'now' },
      { time: '11:15', who: 'Father Ignatius O’Shaughnessy-Brennan', what: 'Yearly service', state: '45 min' },
      { time: '14:00', who: 'Li Wen', what: 'Fit child seat', state: '20 min' },
      { time: '15:30', who: 'No name', what: 'Puncture, walk-in', state: '15 min' },
    ],
  },
  {
    day: 'Tomorrow',
    left: '6 booked',
    repairs: [
      { time: '9:00', who: 'Priya Raman', what: 'Replace chain and cassette', state: '50 min' },
      { time: '10:30', who: 'Tom Hale', what: 'Bottom bracket creaks', state: 'Part due' },
    ],
  },
]

export default function Repairs() {
  // One label has to equal the current value given to Tabs, here "Repairs", or no tab is marked as
  // the current page. The icons are passed as components, which Tabs draws at its own size.
  const tabs = [
    { label: 'Repairs', icon: Wrench },
    { label: 'Calendar', icon: CalendarDays },
    { label: 'Bikes', icon: Bike },
  ]
  // A missing tone defaults to empty text, because the template string would otherwise write
  // "undefined" into the class name.
  return (
    <Phone
      title="Repairs"
      detail="Thursday 12 March, closes at 18:00"
      actions={[
        { label: 'Search repairs', icon: Search },
        { label: 'Add a repair', icon: Plus },
      ]}
      foot={<Tabs tabs={tabs} current="Repairs" />}
    >
      {GROUPS.map(({ day, left, repairs }) => (
        <section key={day} className="group">
          <header>
            <h2 className="text-heading">{day}</h2>
            <span className="text-rowsub">{left}</span>
          </header>
          <ul>
            {repairs.map(({ time, who, what, state, tone = '' }) => (
              <li key={time}>
                <a className="row" href="#">
                  <time className="text-rowtitle">{time}</time>
                  <span className="what">
                    <strong className="text-rowtitle">{who}</strong>
                    <small className="text-rowsub">{what}</small>
                  </span>
                  <span className={`state text-rowsub ${tone}`}>{state}</span>
                </a>
              </li>
            ))}
          </ul>
        </section>
      ))}
    </Phone>
  )
}
