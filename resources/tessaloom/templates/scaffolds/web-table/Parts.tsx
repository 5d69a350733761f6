// A working table with the chosen row open beside it: names stand left and take the spare room, figures right, and
// only what needs someone has a colour.
import { CalendarDays, ChartLine, Package, Plus, Search, Users, Wrench } from 'lucide-react'
import { Workbench } from '../lib/workbench.tsx'
import './Parts.css'

/**
 * The 3 beside Parts is the number of rows below whose stock is under what should be kept: brake
 * pads, chain and bottom bracket. The filter "Running short, 3" repeats it, so a change of stock
 * can touch both. The label "Parts" is also what the page passes as current.
 */
const PLACES = [
  { label: 'Repairs', icon: Wrench, count: 5 },
  { label: 'Calendar', icon: CalendarDays },
  { label: 'Parts', icon: Package, count: 3 },
  { label: 'Customers', icon: Users },
  { label: 'Month', icon: ChartLine },
]

/**
 * Rows run from the last used to the longest unused, with a dash at the end for a part without a
 * date; the table keeps this order and doesn't sort. Stock and least are numbers because they are
 * compared, while the price is a string that keeps its final zero, as in "9.90", and leaves the
 * euro sign to the column's heading. The name is the key of the row and must be unique, so size
 * and length belong in it.
 */
const PARTS = [
  { name: 'Brake pads, resin, B05S', place: 'A3', stock: 2, least: 12, price: '9.90', last: 'today' },
  { name: 'Chain, 11-speed, 118 links', place: 'A1', stock: 4, least: 6, price: '34.90', last: 'today' },
  { name: 'Inner tube 700 × 28–35C, 48 mm valve', place: 'C2', stock: 31, least: 20, price: '6.50', last: '10 March' },
  { name: 'Cassette 11–32, 11-speed', place: 'A1', stock: 3, least: 3, price: '61.50', last: '10 March' },
  { name: 'Bottom bracket, threaded, 68 mm', place: 'B4', stock: 0, least: 2, price: '24.00', last: '6 March' },
  { name: 'Spoke, stainless, 2.0 mm × 288 mm, silver, butted, with brass nipple', place: 'D1', stock: 140, least: 60, price: '0.85', last: '5 March' },
  { name: 'Tyre 700 × 32C, puncture belt', place: 'C1', stock: 8, least: 4, price: '39.90', last: '3 March' },
  { name: 'Gear cable, stainless', place: 'B1', stock: 22, least: 10, price: '4.20', last: '2 March' },
  { name: 'Headset bearing 41.8 mm', place: 'B4', stock: 6, least: 4, price: '14.50', last: '26 February' },
  { name: 'Bar tape, cork, black', place: 'C4', stock: 9, least: 5, price: '17.90', last: '21 February' },
  { name: 'Rear light, dynamo', place: 'C4', stock: 5, least: 2, price: '32.00', last: '20 February' },
  { name: 'Chainring, 42 teeth, 110 mm', place: 'B2', stock: 3, least: 2, price: '38.00', last: '19 February' },
  { name: 'Pedals, flat, steel', place: 'C3', stock: 7, least: 4, price: '21.00', last: '17 February' },
  { name: 'Brake lever, left, hydraulic', place: 'A4', stock: 2, least: 1, price: '49.50', last: '14 February' },
  { name: 'Saddle clamp bolt, M8 × 45', place: 'D2', stock: 18, least: 10, price: '1.60', last: '11 February' },
  { name: 'Child seat adapter', place: 'D3', stock: 1, least: 1, price: '28.00', last: '—' },
]

export default function Parts() {
  // Takes the first part, the brake pads. The row is later marked by comparing the object itself,
  // so chosen has to be an element of PARTS and not a copy with the same content.
  const [chosen] = PARTS
  // Stock is coloured as short only when it is strictly below least: 2 of 12 is short, 3 of 3 is
  // not. The title on the name cell gives the whole name on hover, for one as long as the spoke's.
  // The panel beside the table is written out and doesn't read chosen: its name and its 2 pairs
  // repeat the first row, and €118 is 20 pairs at €5.90. Whoever puts another part first has to
  // rewrite the panel too.
  return (
    <Workbench
      brand="Harbour Cycles"
      places={PLACES}
      current="Parts"
      detail="412 kinds in stock"
      tools={
        <>
          <button type="button" className="button">Count stock</button>
          <button type="button" className="button primary">
            <Plus size={16} aria-hidden /> Order parts
          </button>
        </>
      }
    >
      <div className="with-detail">
        <section>
          <div className="filters">
            <button type="button" aria-pressed="false">All</button>
            <button type="button" aria-pressed="true">Used this month</button>
            <button type="button" aria-pressed="false">Running short, 3</button>
            <label className="search">
              <Search size={16} aria-hidden />
              <input type="search" placeholder="Name, size or shelf" aria-label="Search parts" />
            </label>
          </div>
          <table>
            <thead>
              <tr>
                <th>Part</th>
                <th>Shelf</th>
                <th className="figure">In stock</th>
                <th className="figure">Keep</th>
                <th className="figure">Price, €</th>
                <th className="figure">Last used</th>
              </tr>
            </thead>
            <tbody>
              {PARTS.map(part => (
                <tr key={part.name} aria-selected={part === chosen}>
                  <td title={part.name}>{part.name}</td>
                  <td className="quiet">{part.place}</td>
                  <td className={part.stock < part.least ? 'figure short' : 'figure'}>{part.stock}</td>
                  <td className="figure quiet">{part.least}</td>
                  <td className="figure">{part.price}</td>
                  <td className="figure quiet">{part.last}</td>
                </tr>
              ))}
            </tbody>
          </table>
        </section>
        <aside className="detail">
          <h2 className="text-heading">Brake pads, resin, B05S</h2>
          <p>Fits 31 bikes of regular customers</p>
          <p className="stock">
            <strong>2</strong> pairs left, enough until Saturday
          </p>
          <button type="button" className="button primary">Order 20 pairs for €118</button>
          <dl>
            <dt>Delivered</dt>
            <dd>Friday 13 March</dd>
            <dt>Used each week</dt>
            <dd>5 pairs</dd>
            <dt>Bought at</dt>
            <dd>€5.90</dd>
            <dt>Supplier</dt>
            <dd>Velomat, Rotterdam</dd>
          </dl>
        </aside>
      </div>
    </Workbench>
  )
}
