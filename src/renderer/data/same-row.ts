/** Every time zone changes its day on one of these. */
const QUARTER_HOUR = 900_000

/**
 * Makes a row once for each record. The cache hands on what has not changed from one reading to the next, so of a
 * conversation of thousands only what is new is made and compared. Rows say "Today", hence not for ever.
 */
export function sameRow<Source extends object, Rest extends unknown[], Row>(
  make: (record: Source, ...rest: Rest) => Row,
) {
  let rows = new WeakMap<Source, Row>()
  let madeIn = 0
  return (record: Source, ...rest: Rest): Row => {
    const quarter = Math.floor(Date.now() / QUARTER_HOUR)
    if (quarter !== madeIn) {
      rows = new WeakMap()
      madeIn = quarter
    }
    const known = rows.get(record)
    if (known) return known
    const row = make(record, ...rest)
    rows.set(record, row)
    return row
  }
}
