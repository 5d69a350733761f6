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

export function cullHosts(): void {
  if (!view) return
  const { x, y, scale } = view
  // All measuring before all writing: one layout at most.
  const wanted = screenHosts().map(host => {
    const left = x + host.offsetLeft * scale
    const top = y + host.offsetTop * scale
    const isNear =
      left + host.offsetWidth * scale >= -MARGIN &&
      left <= innerWidth + MARGIN &&
      top + host.offsetHeight * scale >= -MARGIN &&
      top <= innerHeight + MARGIN
    return [host, isNear ? 'visible' : 'hidden'] as const
  })
  for (const [host, visibility] of wanted) {
    if (host.style.contentVisibility !== visibility) host.style.contentVisibility = visibility
  }
}
