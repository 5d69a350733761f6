// Select mode: the founder points at an element, and the canvas learns which source drew it.
import { IN_FRONT } from '../../chrome/measures.ts'
import { elementsOn, hostOn, screenIdOf, tellCanvas } from './hosts.ts'

const LONGEST_LABEL = 40

interface Pick {
  host: HTMLElement
  /** From the picked element outwards; empty when the whole screen is picked. */
  elements: HTMLElement[]
}

let isOn = false
let outline: HTMLElement | undefined

export const isSelecting = () => isOn

/**
 * The outline is made on first use and kept. Switching off only hides it, and switching on sets no
 * more than its border, so it shows once followPointer finds a host.
 */
export function setSelectMode(on: boolean, color: unknown): void {
  isOn = on
  document.documentElement.toggleAttribute('data-quorvane-select', on)
  if (!on) {
    if (outline) outline.style.display = 'none'
    return
  }
  outline ??= makeOutline()
  outline.style.border = `2px solid ${typeof color === 'string' ? color : 'currentColor'}`
}

function makeOutline(): HTMLElement {
  const made = document.createElement('div')
  made.setAttribute('data-quorvane-select-outline', '')
  // Fixed, because followPointer places it with viewport coordinates. Without
  // `pointer-events:none` it would lie between the pointer and the element that it frames.
  made.style.cssText = `position:fixed;display:none;pointer-events:none;z-index:${IN_FRONT};box-sizing:border-box;border-radius:3px`
  // Beside the body, whose transform would move it.
  document.documentElement.append(made)
  return made
}

function pickOn(event: Event): Pick | undefined {
  const path = elementsOn(event)
  const host = hostOn(path)
  // What comes before the host in the path lies within it: [span, div, host, body] leaves [span,
  // div], and a path that begins at the host leaves nothing.
  return host && { host, elements: path.slice(0, path.indexOf(host)) }
}

export function followPointer(event: PointerEvent): void {
  if (!isOn || !outline) return
  const pick = pickOn(event)
  outline.style.display = pick ? 'block' : 'none'
  if (!pick) return
  const { left, top, width, height } = (pick.elements[0] ?? pick.host).getBoundingClientRect()
  Object.assign(outline.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  })
}

export function namePick(event: MouseEvent): void {
  const pick = isOn ? pickOn(event) : undefined
  if (!pick) return
  // Keeps a link from being followed and later listeners from acting. Outside of a host, or with
  // the mode off, the event goes on untouched.
  event.preventDefault()
  event.stopImmediatePropagation()
  const screenId = screenIdOf(pick.host)
  const [picked] = pick.elements
  if (!picked) {
    tellCanvas({ type: 'quorvane:element-selected', screenId, src: null, tag: 'screen', label: screenId })
    return
  }
  // Tag and label describe the innermost element, while `src` comes from the nearest one outwards
  // that has it: a bare span in a marked button gives the button's source.
  const tag = picked.tagName.toLowerCase()
  const text = (picked.textContent ?? '').replace(/\s+/g, ' ').trim()
  tellCanvas({
    type: 'quorvane:element-selected',
    screenId,
    src:
      pick.elements.find(element => element.hasAttribute('data-qv-src'))?.getAttribute('data-qv-src') ?? null,
    tag,
    label: text.slice(0, LONGEST_LABEL).trim() || tag,
  })
}
