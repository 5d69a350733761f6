/*
 * Lays device chrome over the screen hosts that carry a description of it in their dataset. The
 * overlay itself marks a host as dressed, so repeated calls add chrome only where it is absent.
 */
import type { DeviceChrome } from '../../chrome/device-chrome.ts'
import { DARK_INK, IN_FRONT, LIGHT_INK } from '../../chrome/measures.ts'
import { drawBrowserBar } from '../browser-bar.ts'
import { drawPhoneMarks } from '../phone-marks.ts'
import { CHROME_TAG, screenHosts } from './hosts.ts'

export function dressHosts(): void {
  for (const host of screenHosts()) {
    // A host with an open shadow root shows that root's content, so the overlay must go in there
    // to be seen.
    const inside = host.shadowRoot ?? host
    const chrome = host.dataset.quorvaneDevice
    if (chrome && !inside.querySelector(CHROME_TAG)) dress(host, inside, JSON.parse(chrome) as DeviceChrome)
  }
}

function dress(host: HTMLElement, inside: ParentNode, chrome: DeviceChrome): void {
  // Its paint containment clips the host to these corners; a clip path would halve the speed of a zoom.
  host.style.borderRadius = `${chrome.radius}px`
  const overlay = document.createElement(CHROME_TAG)
  overlay.setAttribute('aria-hidden', 'true')
  // Without pointer-events:none the overlay would cover the screen and take its presses.
  overlay.style.cssText = `position:absolute;inset:0;pointer-events:none;z-index:${IN_FRONT}`
  // Phone chrome with appearance 'auto' starts in DARK_INK and carries this mark.
  overlay.toggleAttribute('data-auto-ink', chrome.platform !== 'browser' && chrome.appearance === 'auto')
  const shadow = overlay.attachShadow({ mode: 'open' })
  inside.append(overlay)
  if (chrome.platform === 'browser') drawBrowserBar(shadow, chrome.title ?? '', chrome.appearance, 'absolute')
  else drawPhoneMarks(shadow, chrome, 'absolute', chrome.appearance === 'dark' ? LIGHT_INK : DARK_INK)
}
