// Screens that a page shows in frames of their own: what happens in them reaches the page by message alone.
import { CANVAS_FRAME_PATH } from '@shared/canvas-frame.ts'
import { activeScreenId, screenHosts, screenIdOf, tellCanvas } from './hosts.ts'
import { frameIn, themeMessage } from './page-theme.ts'

interface FrameMessage {
  type?: unknown
  deltaX: number
  deltaY: number
  clientX: number
  clientY: number
  shiftKey: boolean
}

/** Documents that need an address come into their frames as the page came into its own. */
export function loadFrames(): void {
  for (const frame of document.querySelectorAll<HTMLIFrameElement>('iframe[data-quorvane-document]'))
    frame.src = CANVAS_FRAME_PATH
}

/** The canvas checks the values, as it does with those of a screen that it shows itself. */
export function hearFrame(source: MessageEventSource | null, message: FrameMessage | null | undefined): void {
  const host = source && screenHosts().find(host => frameIn(host) === source)
  if (!host) return
  if (message?.type === 'quorvane:theme-wanted') frameIn(host)?.postMessage(themeMessage(), '*')
  if (message?.type === 'quorvane:frame-ready') {
    const html = host.querySelector('iframe')?.dataset.quorvaneDocument
    frameIn(host)?.postMessage({ type: 'quorvane:frame-document', html }, '*')
  }
  const bridgeId = activeScreenId()
  if (bridgeId === null || screenIdOf(host) !== bridgeId) return
  if (message?.type === 'quorvane:canvas-escape') tellCanvas({ type: 'quorvane:canvas-escape', bridgeId })
  if (message?.type === 'quorvane:canvas-wheel') {
    const { deltaX, deltaY, shiftKey } = message
    const place = placeOnPage(host, message)
    tellCanvas({ type: 'quorvane:canvas-wheel', bridgeId, deltaX, deltaY, ...place, ctrlKey: true, shiftKey })
  }
}

/** A frame counts from its own corner, in pixels of its own size. */
function placeOnPage(host: HTMLElement, { clientX, clientY }: FrameMessage) {
  const { left, top, width } = host.getBoundingClientRect()
  const scale = width / host.offsetWidth
  return { clientX: left + clientX * scale, clientY: top + clientY * scale }
}
