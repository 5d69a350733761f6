import { type RefObject, useEffect, useState } from 'react'

/** As a `ref`, they bring an element into sight as soon as it is there. */
export const showWhole = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })
export const showFromTop = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'start' })

/** Whether an element is in sight, or will be after a turn of the wheel. */
export function useInSight(element: RefObject<Element | null>): boolean {
  const [isInSight, setIsInSight] = useState(false)
  useEffect(() => {
    if (!element.current) return
    const observer = new IntersectionObserver(entries => setIsInSight(entries.at(-1)!.isIntersecting), {
      // Of whatever scrolls around it, too.
      scrollMargin: '300px',
      rootMargin: '300px',
    })
    observer.observe(element.current)
    return () => observer.disconnect()
  }, [element])
  return isInSight
}

/** Whether it was so once. */
export function useCameInSight(element: RefObject<Element | null>): boolean {
  const isInSight = useInSight(element)
  const [came, setCame] = useState(false)
  if (isInSight && !came) setCame(true)
  return came || isInSight
}
