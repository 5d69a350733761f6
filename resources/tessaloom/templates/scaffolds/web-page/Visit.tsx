// A public page that opens with the product itself, not with a picture of it, and gives each section a layout and a
// job of its own.
import './Visit.css'

/**
 * Day, time and length are shown as written, in the order given here, earliest first. Two slots
 * fall on Friday 13 March, so the day alone can't be the React key; day and time joined, as in
 * "Friday 13 March11:15", tell them apart.
 */
const FREE = [
  { day: 'Friday 13 March', time: '11:15', room: '45 minutes' },
  { day: 'Friday 13 March', time: '16:00', room: 'one hour' },
  { day: 'Monday 16 March', time: '8:30', room: 'half a day' },
]

/**
 * The price is text rather than a number, which lets "free" stand in the same column as "€18".
 * Each name serves as the key of its row and may appear once.
 */
const PRICES = [
  { name: 'Puncture', what: 'New tube, checked tyre, while you wait.', price: '€18' },
  { name: 'Small service', what: 'Gears, brakes and bearings adjusted, chain cleaned and oiled.', price: '€55' },
  { name: 'Yearly service', what: 'Everything taken apart, cleaned, greased and put back. Worn parts are shown to you first.', price: '€120' },
  { name: 'Anything else', what: 'We look at it with you and name a price before we begin.', price: 'free' },
]

/**
 * The links in the page work by id alone: #prices, #way and #book need a section or block that
 * carries the same id, or a click leads nowhere. No handler or state is involved, so the page
 * works as plain HTML.
 */
export default function Visit() {
  // The map is drawn by hand in a field of 640 by 300. The route ends at 482, 212, which is also
  // the centre of the circle, and the label starts 18 to the right of it; move the house and all
  // three have to move. As an image with a label, the drawing is read out by its aria-label, not
  // by the texts inside. The address stands in the paragraph, that label, the drawing and the
  // footer, and the closing time 18:00 in the opening and the footer.
  return (
    <div className="page text-body">
      <header className="band masthead">
        <strong className="text-heading">Harbour Cycles</strong>
        <a href="#prices">Prices</a>
        <a href="#way">Find us</a>
        <a href="tel:0104417790">010 441 77 90</a>
      </header>
      <section className="band opening">
        <div>
          <h1 className="text-title">Broken at eight. Riding home at five.</h1>
          <p className="lead">
            Bring your bike before work. We write to you when we have looked at it, with a price, and start when you say
            yes.
          </p>
          <a className="press" href="#book">
            Book a time
          </a>
          <span className="aside">or just come by until 18:00</span>
        </div>
        <div className="book" id="book">
          <h2>Next free on the stand</h2>
          <ol>
            {FREE.map(({ day, time, room }) => (
              <li key={day + time}>
                <time>
                  {day}, {time}
                </time>
                <span>{room}</span>
                <a href="#book">Take it</a>
              </li>
            ))}
          </ol>
        </div>
      </section>
      <section className="band prices" id="prices">
        <h2 className="text-heading">What it costs</h2>
        <dl>
          {PRICES.map(({ name, what, price }) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{what}</dd>
              <dd>{price}</dd>
            </div>
          ))}
        </dl>
      </section>
      <section className="way" id="way">
        <div className="band">
          <div>
            <h2 className="text-heading">Two minutes from the ferry</h2>
            <p>Off the boat, left along the quay, and through the blue gate next to the net loft. Harbour Street 14.</p>
          </div>
          <svg viewBox="0 0 640 300" role="img" aria-label="The way from the ferry along the quay to Harbour Street 14">
            <path className="water" d="M0 0H640V92Q470 120 330 104T0 130Z" />
            <path className="street" d="M0 160Q180 140 330 134T640 124M220 148L250 300M470 130L490 300M0 250L640 226" />
            <path className="route" d="M96 122L104 152Q260 138 470 130L482 212" />
            <circle className="here" cx="482" cy="212" r="9" />
            <text x="500" y="217">Harbour Street 14</text>
            <text x="70" y="100">Ferry</text>
          </svg>
        </div>
      </section>
      <footer className="band foot text-rowsub">
        <span>Harbour Cycles, Harbour Street 14</span>
        <span>Monday to Friday 8:00 to 18:00</span>
        <span>Saturday 9:00 to 13:00</span>
      </footer>
    </div>
  )
}
