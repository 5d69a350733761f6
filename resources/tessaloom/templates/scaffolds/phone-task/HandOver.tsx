// One task to its end: what it is about first, then the few decisions, then one action in reach of the thumb.
import { CircleAlert } from 'lucide-react'
import { Phone, PrimaryAction } from '../lib/phone.tsx'
import './HandOver.css'

/**
 * The first column of the bill, row by row. Prices are finished strings and nothing adds them up:
 * 34.90 + 61.50 + 45.00 gives the 141.40 that is typed out again in the total row and on the
 * button, so a changed price means changing both. A row without detail, like the cassette, gets no
 * small line. The item is also the React key and has to stay unique.
 */
const BILL = [
  { item: 'Chain, 11-speed', detail: 'KMC X11', price: '€34.90' },
  { item: 'Cassette 11–32', price: '€61.50' },
  { item: 'Labour', detail: '50 minutes', price: '€45.00' },
]

export default function HandOver() {
  // The shared name "pay" is what makes Card and Cash exclude each other. The phone field finds
  // its message through the id phone-error, so the two must be renamed together.
  return (
    <Phone
      back="Repairs"
      title="Hand over Priya’s bike"
      detail="Green Genesis Croix de Fer, ready since 16:20"
      foot={<PrimaryAction label="Take €141.40" hint="Sends the receipt to her phone" />}
    >
      <dl className="bill">
        {BILL.map(({ item, detail, price }) => (
          <div key={item}>
            <dt>
              {item}
              {detail && <small className="text-rowsub">{detail}</small>}
            </dt>
            <dd>{price}</dd>
          </div>
        ))}
        <div className="total">
          <dt>Total</dt>
          <dd>€141.40</dd>
        </div>
      </dl>
      <div className="fields">
        <fieldset>
          <legend>She pays by</legend>
          <div className="choices">
            <label>
              <input type="radio" name="pay" defaultChecked /> Card
            </label>
            <label>
              <input type="radio" name="pay" /> Cash
            </label>
          </div>
        </fieldset>
        <div>
          <label htmlFor="phone">Phone for the receipt</label>
          <input id="phone" type="tel" defaultValue="0172 55 81" aria-invalid="true" aria-describedby="phone-error" />
          <p id="phone-error" className="error text-rowsub">
            <CircleAlert size={16} aria-hidden /> Two digits are missing.
          </p>
        </div>
      </div>
    </Phone>
  )
}
