// Where the reader was in each conversation of this window, so that coming back finds it.
import type { VirtualItem } from '@tanstack/react-virtual'

export interface Place {
  /** The row at the top edge and how far it was scrolled past; null for a reader at the end. */
  anchor: { key: string; past: number } | null
  /** Heights of the rows that were on the screen. */
  measured: VirtualItem<string>[]
  /** What the reader unfolded or folded. */
  unfolded: Map<string, boolean>
}

const KEPT = 40
const places = new Map<string, Place>()

export const placeOf = (name: string | undefined): Place =>
  (name && places.get(name)) || { anchor: null, measured: [], unfolded: new Map() }

export function keepPlace(name: string | undefined, place: Place) {
  if (!name) return
  places.delete(name)
  places.set(name, place)
  if (places.size > KEPT) places.delete(places.keys().next().value!)
}
