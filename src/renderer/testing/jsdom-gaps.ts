/** The page behind the globals, as the test runner offers it. */
declare const jsdom: { window: Window }

class NoObserver {
  observe() {}
  unobserve() {}
  disconnect() {}
}

/** What the interface asks of a browser and jsdom lacks; layout is always zero there. */
export function fillMissingPlatform() {
  // Newer versions of Node.js have storages of their own, which hide those of the page.
  for (const storage of ['localStorage', 'sessionStorage'] as const)
    Object.defineProperty(window, storage, { configurable: true, value: jsdom.window[storage] })
  window.ResizeObserver ??= NoObserver as typeof ResizeObserver
  window.IntersectionObserver ??= NoObserver as unknown as typeof IntersectionObserver
  window.matchMedia ??= (media: string) =>
    Object.assign(new EventTarget(), { media, matches: false, onchange: null }) as MediaQueryList
  // A list that draws only what is in sight would draw nothing.
  Object.defineProperty(HTMLElement.prototype, 'clientHeight', { configurable: true, get: () => 600 })
  Element.prototype.scrollIntoView ??= () => {}
  Element.prototype.hasPointerCapture ??= () => false
  Element.prototype.setPointerCapture ??= () => {}
  Element.prototype.releasePointerCapture ??= () => {}
  // These are there, but only complain.
  HTMLMediaElement.prototype.load = () => {}
  HTMLMediaElement.prototype.pause = () => {}
  HTMLCanvasElement.prototype.getContext = () => null
  HTMLDialogElement.prototype.showModal ??= function (this: HTMLDialogElement) {
    this.open = true
  }
  HTMLDialogElement.prototype.close ??= function (this: HTMLDialogElement) {
    this.open = false
  }
}
