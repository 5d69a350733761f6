/*
 * Fills a shadow root with a phone's clock, status icons and home bar, and hands back the three
 * elements for later recolouring. Sizes and offsets come from the measures of the platform and
 * from the chrome's own top height, written straight into a style sheet. Icons and bar are painted
 * in currentColor, so setting the color of one returned element changes that whole mark. Each call
 * replaces everything the root held, and elements returned earlier are then no longer in it.
 */
import type { DeviceChrome } from '../chrome/device-chrome.ts'
import { DARK_INK, IN_FRONT, PHONE_MARKS } from '../chrome/measures.ts'

const SIGNAL = `<svg width="18" height="14" viewBox="0 0 18 14" fill="currentColor">
<path d="M1 9h3v4H1zM5 6h3v7H5zM9 3h3v10H9zM13 0h3v13h-3z"/></svg>`
const WIFI = `<svg width="17" height="14" viewBox="0 0 17 14" fill="none" stroke="currentColor" stroke-width="2.2" stroke-linecap="round">
<path d="M1 4.5A12 12 0 0 1 16 4.5M4 7.8A7.3 7.3 0 0 1 13 7.8M7 11A2.6 2.6 0 0 1 10 11"/></svg>`
const BATTERY = `<svg width="27" height="14" viewBox="0 0 27 14" fill="currentColor">
<rect x=".7" y="1" width="22" height="12" rx="3" fill="none" stroke="currentColor" stroke-width="1.3" opacity=".55"/>
<rect x="3" y="3.3" width="17.5" height="7.4" rx="1.2"/>
<path d="M24 4.5V9.5C25.2 9 26 8.1 26 7S25.2 5 24 4.5Z" opacity=".65"/></svg>`

export interface PhoneMarks {
  time: HTMLElement
  indicators: HTMLElement
  home: HTMLElement
}

/** The clock, the three indicators and the home indicator, in one ink until somebody changes it. */
export function drawPhoneMarks(
  shadow: ShadowRoot,
  chrome: DeviceChrome,
  position: 'fixed' | 'absolute',
  ink = DARK_INK,
): PhoneMarks {
  // Any platform other than ios takes the android measures.
  const marks = PHONE_MARKS[chrome.platform === 'ios' ? 'ios' : 'android']
  shadow.innerHTML = `<style>
:host{pointer-events:none;direction:ltr}
#time,#indicators,#home{position:${position};z-index:${IN_FRONT};pointer-events:none;color:${ink}}
#time,#indicators{top:0;height:${chrome.top}px;display:flex;align-items:center}
#time{left:${marks.timeLeft}px;font:600 ${marks.timeSize}px/1 -apple-system,BlinkMacSystemFont,"Segoe UI",sans-serif;letter-spacing:-.25px}
#indicators{right:${marks.indicatorsRight}px;gap:5px}
#home{left:50%;bottom:${marks.homeBottom}px;width:${marks.homeWidth}px;height:${marks.homeHeight}px;transform:translateX(-50%);border-radius:9px;background:currentColor}
</style><div id="time"></div><div id="indicators">${SIGNAL}${WIFI}${BATTERY}</div><div id="home"></div>`
  // The markup just written holds all three ids, so the lookup can't come back empty.
  const mark = (id: string) => shadow.getElementById(id)!
  // Set as text after the markup is parsed, so a "<" in the time stays a character.
  mark('time').textContent = chrome.time
  return { time: mark('time'), indicators: mark('indicators'), home: mark('home') }
}
