// Draws the component screens of a page, each in a shadow root of its own host.
import type { ComponentType, createElement } from 'react'
import type { createRoot } from 'react-dom/client'
import type { scopeOperations } from './page-scope.ts'

/** What `require` gives: older modules are the component themselves. */
type ScreenModule = { __esModule: true; default: ComponentType } | (ComponentType & { __esModule?: never })
type MountedScreen = [id: string, load: () => ScreenModule]

const componentOf = (module: ScreenModule) => (module.__esModule ? module.default : module)

declare global {
  interface Window {
    __quorvaneScope: typeof scopeOperations
  }
}

// Viewport units measure the host's content box: that of a long screen is its window, and the rest is padding.
const BASE = `:host{display:block;background:Canvas;color:CanvasText;container-type:size}
.quorvane-screen{position:relative;width:100%;height:100%;overflow:auto;container-type:size}
:host([style*="--quorvane-beyond"]){box-sizing:border-box!important;padding:0 0 var(--quorvane-beyond)!important}
:host([style*="--quorvane-beyond"]) .quorvane-screen{container-type:inline-size;min-height:calc(100cqh + var(--quorvane-beyond))!important}`

function sheetOf(css: string): CSSStyleSheet {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(window.__quorvaneScope.scope(css))
  return sheet
}

const sheetsMarked = (marker: string) =>
  [...document.querySelectorAll(`style[${marker}]`)].map(style => sheetOf(style.textContent))

export function mountScreens(
  runtime: { createElement: typeof createElement; createRoot: typeof createRoot },
  screens: MountedScreen[],
): void {
  const status: Record<string, unknown> = {}
  window.__quorvanePageStatus = status
  const base = sheetOf(BASE)
  const ownSheets = sheetsMarked('data-quorvane-bundle')
  const theme = sheetsMarked('data-quorvane-theme')

  for (const [id, load] of screens) {
    const host = document.querySelector<HTMLElement>(`[data-quorvane-screen="${CSS.escape(id)}"]`)
    if (!host) continue
    const fail = (error: unknown) => {
      status[id] = error instanceof Error ? error.message : String(error)
    }
    try {
      const shadow = host.attachShadow({ mode: 'open' })
      const own = (host.dataset.quorvaneStyles?.split(' ') ?? []).map(number => ownSheets[Number(number)]!)
      shadow.adoptedStyleSheets = [base, ...own, ...theme]
      host.setAttribute('data-quorvane-mounted', '')
      const screen = document.createElement('div')
      screen.className = 'quorvane-screen'
      // Screens style the element that a document of their own would mount them on.
      screen.id = 'root'
      shadow.append(screen)
      window.__quorvaneScope.watch(shadow)
      const root = runtime.createRoot(screen, {
        onUncaughtError(error) {
          fail(error)
          window.dispatchEvent(new Event('quorvane:status-changed'))
        },
      })
      root.render(runtime.createElement(componentOf(load())))
      status[id] = 'rendered'
    } catch (error) {
      fail(error)
    }
  }
}
