import { useRef, useState } from 'react'

interface Carried<Item, Place> {
  idOf(item: Item): string
  placeOf(item: Item): Place
  revisionOf(item: Item): number
  /** Answers the item as it was stored. */
  save(item: Item, place: Place): Promise<Item>
}

interface Move<Place> {
  place: Place
  /** Absent while it is being saved. A read of this revision or a later one speaks for itself. */
  revision?: number
}

/** Cards stand where they were put at once; a refused move returns them. */
export function useCarriedMoves<Item, Place>({ idOf, placeOf, revisionOf, save }: Carried<Item, Place>) {
  const [moves, setMoves] = useState<ReadonlyMap<string, Move<Place>>>(new Map())
  // Where each card is to go while it is being saved: the last column counts, however many it passes.
  const wanted = useRef(new Map<string, Place>())
  // The read that follows a save may come after the next move.
  const saved = useRef(new Map<string, Item>())
  const note = (id: string, move: Move<Place> | null) =>
    setMoves(now => {
      const next = new Map(now)
      if (move) next.set(id, move)
      else next.delete(id)
      return next
    })

  async function carry(shown: Item) {
    const id = idOf(shown)
    const known = saved.current.get(id)
    let item = known && revisionOf(known) > revisionOf(shown) ? known : shown
    try {
      for (let to = wanted.current.get(id); to && to !== placeOf(item); to = wanted.current.get(id)) {
        item = await save(item, to)
        saved.current.set(id, item)
      }
      note(id, { place: placeOf(item), revision: revisionOf(item) })
    } catch {
      note(id, null)
    } finally {
      wanted.current.delete(id)
    }
  }

  return {
    shownPlace(item: Item): Place {
      const move = moves.get(idOf(item))
      return move && revisionOf(item) < (move.revision ?? Number.POSITIVE_INFINITY)
        ? move.place
        : placeOf(item)
    },
    carryTo(item: Item, place: Place) {
      const id = idOf(item)
      const isUnderWay = wanted.current.has(id)
      wanted.current.set(id, place)
      note(id, { place })
      if (!isUnderWay) void carry(item)
    },
  }
}
