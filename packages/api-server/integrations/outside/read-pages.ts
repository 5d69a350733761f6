/** `next` names the page after this one; none after the last. */
export interface Page<Row, Place> {
  rows: Row[]
  next: Place | null | undefined
}

const MOST_PAGES = 20

/**
 * Reads a list page by page, and ends also where the service would go on for ever, or in a circle. `isComplete` says
 * whether its end was reached.
 */
export async function readPages<Row, Place extends string | number>(
  read: (place: Place | undefined) => Promise<Page<Row, Place>>,
  { mostRows = Number.POSITIVE_INFINITY, mostPages = MOST_PAGES } = {},
): Promise<{ rows: Row[]; isComplete: boolean }> {
  const rows: Row[] = []
  const seen = new Set<Place>()
  let place: Place | undefined
  for (let pages = 0; pages < mostPages && rows.length < mostRows; pages++) {
    const page = await read(place)
    rows.push(...page.rows)
    if (page.next === null || page.next === undefined) return { rows, isComplete: true }
    if (seen.has(page.next)) break
    seen.add(page.next)
    place = page.next
  }
  return { rows, isComplete: false }
}
