// A report that answers one question: the figure, its course, then what moved it and what to do about it.
import { CalendarDays, ChartLine, Package, Users, Wrench } from 'lucide-react'
import { Bar, LineChart } from '../lib/charts.tsx'
import { Workbench } from '../lib/workbench.tsx'
import './Month.css'

/**
 * The page passes current="Month", which is the label of the last entry here: rename one and the
 * other has to follow. Entries without a count have nothing to report.
 */
const PLACES = [
  { label: 'Repairs', icon: Wrench, count: 5 },
  { label: 'Calendar', icon: CalendarDays },
  { label: 'Parts', icon: Package, count: 3 },
  { label: 'Customers', icon: Users },
  { label: 'Month', icon: ChartLine },
]

/**
 * Running totals in euros, one for each day from 1 March, so a value never falls below the one
 * before it. The repeated 1725 means that the 6th brought nothing in. The last value, 4980, is the
 * headline figure of the page.
 */
const THIS_YEAR = [0, 310, 842, 1190, 1725, 1725, 2240, 2911, 3380, 3655, 4210, 4980]
/**
 * The same twelve days a year earlier, so that equal positions compare equal days. 4980 against
 * 3720 is 1.34 times as much, the "third more" in the text.
 */
const LAST_YEAR = [0, 280, 610, 905, 1350, 1602, 1960, 2250, 2610, 3055, 3390, 3720]
/**
 * One label for each value above, twelve in all; the empty strings hold the place of days that go
 * unnamed.
 */
const TICKS = ['1 March', '', '', '4', '', '', '7', '', '', '10', '', '12']

/**
 * The largest comes first, because every bar is measured against WORK[0]: brakes get 871 of 1980,
 * about 44 %. The values add up to 4980, the month's total. Tone is set by hand and not read from
 * the change, so −3 % stays without one.
 */
const WORK = [
  { name: 'Yearly services', value: 1980, change: '+34 %', tone: 'good' },
  { name: 'Drivetrain', value: 1264, change: '+12 %', tone: 'good' },
  { name: 'Brakes', value: 871, change: '−3 %' },
  { name: 'Wheels and tyres', value: 655, change: '−21 %', tone: 'bad' },
  { name: 'Fitting accessories', value: 210, change: 'new' },
]

/**
 * Groups thousands the English way whatever the reader's locale: 4980 becomes €4,980, as in the
 * headline.
 */
const euros = (value: number) => `€${value.toLocaleString('en')}`

export default function Month() {
  return (
    <Workbench
      brand="Harbour Cycles"
      places={PLACES}
      current="Month"
      title="March so far"
      detail="to Thursday evening"
      tools={<button type="button" className="button">Send to the accountant</button>}
    >
      <div className="report">
        <section className="first">
          <div>
            <p className="figure text-title">€4,980</p>
            <p>
              from 61 repairs. A third more than by the same day last year, and enough to cover the month’s rent and
              wages by the 19th.
            </p>
          </div>
          <LineChart
            label="Takings from repairs, day by day"
            series={[
              { label: 'Last year', values: LAST_YEAR },
              { label: 'This year', values: THIS_YEAR, matters: true },
            ]}
            ticks={TICKS}
            format={euros}
            width={780}
            height={340}
          />
        </section>
        <div className="why">
          <section>
            <h2>Where it came from</h2>
            <table>
              <tbody>
                {WORK.map(({ name, value, change, tone = '' }) => (
                  <tr key={name}>
                    <td>{name}</td>
                    <td>
                      <Bar value={value} of={WORK[0]!.value} />
                    </td>
                    <td className="number">{euros(value)}</td>
                    <td className={`number change ${tone}`}>{change}</td>
                  </tr>
                ))}
              </tbody>
            </table>
          </section>
          <section>
            <h2>Worth a look</h2>
            <ul className="notes">
              <li>
                <strong>Four wheels wait for spokes</strong>
                They would bring €260. The delivery is three days late. <a href="#">Ask Velomat</a>
              </li>
              <li>
                <strong>Saturdays are full until 4 April</strong>
                Nine people asked for one this week and took no other day.
              </li>
            </ul>
          </section>
        </div>
      </div>
    </Workbench>
  )
}
