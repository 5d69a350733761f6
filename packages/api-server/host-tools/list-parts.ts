// Lists of a company grow for years. Agents read them in parts, and each part says how many there are in all: else they
// take the first one for everything.
import { notFound } from '../refusal.ts'

export const GO_ON = 'Where a list goes on: the goOnAfter of its part before.'

interface Wanted<Row> {
  idOf(row: Row): string
  /** The last one that was told before. */
  after: string | undefined
  /** Whether it is asked for. Where the last one told no longer is, the list goes on all the same. */
  fits?(row: Row): boolean
  most: number
}

interface Part<Row> {
  total: number
  part: Row[]
  goOnAfter?: string
}

/** `all` in the order in which they are told. */
export function partOf<Row>(
  all: readonly Row[],
  { idOf, after, fits = () => true, most }: Wanted<Row>,
): Part<Row> {
  const before = all.findIndex(row => idOf(row) === after)
  if (after !== undefined && before < 0) throw notFound('record to go on after')
  const left = all.slice(before + 1).filter(fits)
  const part = left.slice(0, most)
  return {
    total: all.filter(fits).length,
    part,
    ...(left.length > most && { goOnAfter: idOf(part.at(-1)!) }),
  }
}

/** The list itself where it is told at once, else a part of it. */
export function wholeOrPart<Row>(all: readonly Row[], wanted: Wanted<Row>): Row[] | Part<Row> {
  const told = partOf(all, wanted)
  return told.goOnAfter || wanted.after ? told : told.part
}
