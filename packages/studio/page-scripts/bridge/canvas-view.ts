import { screenHosts } from './hosts.ts'

/** Screens this close to the window are painted already, so that none pops in at the edge. */
const MARGIN = 200

interface View {
  x: number
  y: number
  scale: number
}

let view: View | undefined

export function showCanvasView({ x, y, scale }: Partial<View>): void {
  if (!Number.isFinite(x) || !Number.isFinite(y) || !Number.isFinite(scale) || !(scale! > 0)) return
  view = { x: x!, y: y!, scale: scale! }
  cullHosts()
  const { style } = document.body
  style.transformOrigin = '0px 0px'
  style.transform = `translate(${x}px, ${y}px) scale(${scale})`
}

interface Place {
  left: number
  top: number
  width: number
  height: number
}

/** A host stays where it was put, and to measure hundreds of them on every frame would cost the pan its frames. */
const places = new WeakMap<HTMLElement, Place>()

function placeOf(host: HTMLElement): Place {
  const known = places.get(host)
  if (known) return known
  const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = host
  const place = { left, top, width, height }
  places.set(host, place)
  return place
}

export function cullHosts(): void {
  if (!view) return
  const { x, y, scale } = view
  // All measuring before all writing: one layout at most.
  const wanted = screenHosts().map(host => {
    const { left, top, width, height } = placeOf(host)
    const isNear =
      x + (left + width) * scale >= -MARGIN &&
      x + left * scale <= innerWidth + MARGIN &&
      y + (top + height) * scale >= -MARGIN &&
      y + top * scale <= innerHeight + MARGIN
    return [host, isNear ? 'visible' : 'hidden'] as const
  })
  for (const [host, visibility] of wanted) {
    if (host.style.contentVisibility !== visibility) host.style.contentVisibility = visibility
  }
}
