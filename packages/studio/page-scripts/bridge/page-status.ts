/*
 * Builds one message that tells the canvas how each screen turned out, keyed by screen id. A
 * failure marked inside the host comes first, then the entry in the page's own record, and only
 * without either do the host's children decide.
 */
import type { ScreenRenderStatus } from '@shared/page-bridge.ts'
import { CHROME_TAG, screenHosts, screenIdOf, tellCanvas } from './hosts.ts'

declare global {
  interface Window {
    /** Screen id to "rendered" or an error text, kept by the page's own script. */
    __quorvanePageStatus?: Record<string, unknown>
  }
}

export const reportPageStatus = () =>
  tellCanvas({
    type: 'quorvane:page-ready',
    screens: Object.fromEntries(
      screenHosts()
        .filter(host => !host.hasAttribute('data-quorvane-unwritten'))
        .map(host => [screenIdOf(host), statusOf(host)]),
    ),
  })

function statusOf(host: HTMLElement): ScreenRenderStatus {
  const failure = host.querySelector('[data-quorvane-error]')?.getAttribute('data-quorvane-error')
  // An empty attribute is a failure too, hence the test against null and the text in its place.
  if (failure != null) return { state: 'error', message: failure || 'Screen failed to render' }
  const known = window.__quorvanePageStatus
  const id = screenIdOf(host)
  // Own keys only: an id such as `constructor` would otherwise find what every object inherits.
  const entry = known && Object.hasOwn(known, id) ? known[id] : undefined
  if (entry === 'rendered') return { state: 'rendered' }
  if (entry !== undefined) return { state: 'error', message: String(entry) }
  const drewSomething = [...host.children].some(child => child.localName !== CHROME_TAG)
  return drewSomething ? { state: 'rendered' } : { state: 'error', message: 'Screen rendered nothing' }
}
