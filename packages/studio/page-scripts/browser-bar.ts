/*
 * Fills a shadow root with one style element and one bar: window dots and a titled tab above an
 * address made from the same title. Colours are custom properties on the bar, light unless its
 * appearance is dark, or is auto with a dark theme set on the host or above it. Nothing is cleared
 * first, so a second call on the same root adds a second bar.
 */
import { CHROME_MEASURES, IN_FRONT } from '../chrome/measures.ts'

const LIGHT = '--strip:#e8eaed;--surface:#ffffff;--field:#f1f3f4;--ink:#3c4043;--dot:#c4c7c5'
const DARK = '--strip:#202124;--surface:#35363a;--field:#202124;--ink:#e8eaed;--dot:#5f6368'

/** A browser window's tab strip and address row. The address is a slug of the title: no real URL is ever shown. */
export function drawBrowserBar(
  shadow: ShadowRoot,
  title: string,
  appearance: string,
  position: string,
): void {
  const name = title || ''
  // "Q3 Report: Draft!" gives `q3-report-draft`: each run of other characters becomes one hyphen,
  // and a hyphen at either end goes. A title without any of a-z or 0-9 leaves nothing and gives
  // `page`.
  const address =
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || 'page'

  const style = document.createElement('style')
  style.textContent = `
:host{pointer-events:none;direction:ltr}
*{box-sizing:border-box}
#bar{${LIGHT};position:${position};top:0;left:0;width:100%;height:${CHROME_MEASURES.browser.top}px;
z-index:${IN_FRONT};pointer-events:none;font:12px/1 system-ui,-apple-system,sans-serif;color:var(--ink)}
#bar[data-appearance=dark]{${DARK}}
:host-context([data-theme=dark]) #bar[data-appearance=auto]{${DARK}}
#strip{display:flex;align-items:flex-end;gap:14px;height:36px;padding:0 12px;background:var(--strip)}
#controls{display:flex;align-self:center;gap:7px}
#controls i{width:11px;height:11px;border-radius:50%;background:var(--dot)}
#tab{height:28px;min-width:120px;max-width:240px;padding:0 12px;border-radius:8px 8px 0 0;background:var(--surface);line-height:28px}
#toolbar{display:flex;align-items:center;height:36px;padding:0 12px;background:var(--surface);border-bottom:1px solid var(--strip)}
#address{flex:1;min-width:0;height:24px;padding:0 12px;border-radius:12px;background:var(--field);line-height:24px}
#tab,#address{overflow:hidden;white-space:nowrap;text-overflow:ellipsis}`

  // Strings are appended as text nodes, so markup in a title shows as plain characters.
  const part = (id: string, ...content: (Node | string)[]) => {
    const element = document.createElement('div')
    element.id = id
    element.append(...content)
    return element
  }
  const dots = ['i', 'i', 'i'].map(tag => document.createElement(tag))
  const bar = part(
    'bar',
    part('strip', part('controls', ...dots), part('tab', name)),
    part('toolbar', part('address', address)),
  )
  bar.dataset.appearance = appearance === 'dark' || appearance === 'light' ? appearance : 'auto'
  shadow.append(style, bar)
}
