// Runs in every page document: connects its screen hosts with the canvas that shows the page.
import type { CanvasToPageMessage } from '@shared/page-bridge.ts'
import { forwardEscape, forwardPointer, forwardPress, forwardWheel } from './bridge/canvas-gestures.ts'
import { cullHosts, showCanvasView } from './bridge/canvas-view.ts'
import { dressHosts } from './bridge/dress-hosts.ts'
import { activate, screenHosts } from './bridge/hosts.ts'
import { reportPageStatus } from './bridge/page-status.ts'
import { applyTheme, tellFrames } from './bridge/page-theme.ts'
import { inkPhonesSoon } from './bridge/phone-ink.ts'
import { hearFrame, loadFrames } from './bridge/screen-frames.ts'
import { followPointer, namePick, setSelectMode } from './bridge/select-mode.ts'

function start(): void {
  dressHosts()
  loadFrames()
  tellFrames()
  inkPhonesSoon()
  // By the second frame the screens have painted.
  requestAnimationFrame(() => requestAnimationFrame(reportPageStatus))
}

/** What arrives may be anything: the names are checked here, the values where they are used. */
function receive(message: Partial<CanvasToPageMessage> | null | undefined) {
  switch (message?.type) {
    case 'quorvane:canvas-view':
      return showCanvasView(message)
    case 'quorvane:request-page-status':
      return reportPageStatus()
    case 'quorvane:theme':
      return applyTheme(message.mode)
    case 'quorvane:select-mode':
      return setSelectMode(message.on === true, message.color)
    case 'quorvane:activate':
      return activate(message.screenId)
  }
}

addEventListener('message', event => {
  if (event.source === parent) receive(event.data)
  else hearFrame(event.source, event.data)
})
addEventListener('quorvane:status-changed', reportPageStatus)
addEventListener('resize', cullHosts)
addEventListener('wheel', forwardWheel, { passive: false, capture: true })
addEventListener('pointermove', followPointer, true)
addEventListener('click', namePick, true)
addEventListener('pointerdown', forwardPress)
for (const kind of ['pointermove', 'pointerup', 'pointercancel'] as const)
  addEventListener(kind, forwardPointer)
addEventListener('keydown', forwardEscape)

if (screenHosts().length > 0) start()
else addEventListener('quorvane:hosts-ready', start, { once: true })
