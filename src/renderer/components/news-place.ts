// Where the open screen shows its news, when that may lie out of sight: at the end of a talk, or in a closed section. Who
// comes while some wait is led there; who reads elsewhere on the screen hasn't had them yet.
import { useEffect, useEffectEvent, useState } from 'react'
import { sharedState } from '../lib/shared-state.ts'
import { showWhole } from './in-sight.ts'

/** The founder has just come, and news wait here. */
export const comesForNews = sharedState(false)

const away = new Set<Element>()
export const newsAway = sharedState(false)

function note(place: Element, isAway: boolean) {
  if (isAway) away.add(place)
  else away.delete(place)
  newsAway.set(away.size > 0)
}

function unfold(place: HTMLElement) {
  const section = place.closest('details')
  if (section) section.open = true
  showWhole(place)
}

/** For the `ref` of that place. */
export function useNewsPlace(show: (place: HTMLElement) => void = unfold) {
  const [place, setPlace] = useState<HTMLElement | null>(null)
  useEffect(() => {
    if (!place) return
    const observer = new IntersectionObserver(entries => note(place, !entries.at(-1)!.isIntersecting))
    observer.observe(place)
    return () => {
      observer.disconnect()
      note(place, false)
    }
  }, [place])
  const isWanted = comesForNews.useValue()
  const lead = useEffectEvent(show)
  useEffect(() => {
    if (!place || !isWanted) return
    comesForNews.set(false)
    lead(place)
  }, [place, isWanted])
  return setPlace
}
