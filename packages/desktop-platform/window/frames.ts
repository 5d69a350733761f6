import type { DevToolsSession } from '../browser/devtools.ts'
import type { SenderFrame } from '../platform.ts'
import type { AddressTranslation } from '../schemes/addresses.ts'

interface Frame {
  url: string
  parentId: string | undefined
}

/** Which frames the window holds and where they are: what the browser says, never what a page claims. */
export class FrameTree {
  readonly #frames = new Map<string, Frame>()
  readonly #addresses: AddressTranslation

  readonly #mainId: string

  constructor(addresses: AddressTranslation, mainId: string) {
    this.#addresses = addresses
    this.#mainId = mainId
  }

  /** Frames of other sites live in other processes, each with a session of its own. */
  follow(session: DevToolsSession): void {
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
      if (!this.#frames.has(frameId))
        this.#frames.set(frameId, { url: 'about:blank', parentId: parentFrameId })
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      this.#frames.set(frame.id, { url: this.#addresses.fromPage(frame.url), parentId: frame.parentId })
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const frame = this.#frames.get(frameId)
      if (frame) frame.url = this.#addresses.fromPage(url)
    })
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') this.#frames.delete(frameId)
    })
  }

  /** A copy of the frame and its parents as they are now. */
  sender(frameId: string | undefined): SenderFrame | null {
    const frame = frameId === undefined ? undefined : this.#frames.get(frameId)
    return frame ? { url: frame.url, parent: this.sender(frame.parentId) } : null
  }

  isMain(frameId: string): boolean {
    return frameId === this.#mainId
  }

  /**
   * Who asked for a navigation. The application's own page always names itself; a document without a referrer hides
   * or has no origin (a sandboxed one), so the frame's present document stands for it, or its parent at first.
   */
  initiator(frameId: string, referrer: string | undefined): string | null {
    if (referrer) return this.#addresses.fromPage(referrer)
    const frame = this.#frames.get(frameId)
    if (!frame) return null
    if (frame.url !== 'about:blank' && frame.url !== '') return frame.url
    return (frame.parentId && this.#frames.get(frame.parentId)?.url) || null
  }
}
