// Large messages to a window. The debugging pipe would have the page compile them like a program, which holds up
// whatever the founder does there; so the page fetches them from its own origin.
import crypto from 'node:crypto'

const FOLDER = '/~parcel/'

export class Parcels {
  readonly #waiting = new Map<string, { context: number; text: string }>()

  /** The path under which that context finds its text, once. */
  leave(context: number, text: string): string {
    const path = FOLDER + crypto.randomUUID()
    this.#waiting.set(path, { context, text })
    return path
  }

  /** What a page that is gone will never fetch. */
  forget(context: number): void {
    for (const [path, parcel] of this.#waiting) if (parcel.context === context) this.#waiting.delete(path)
  }

  /** Undefined when the address is no parcel's. */
  answer(url: string): Response | undefined {
    const path = new URL(url).pathname
    if (!path.startsWith(FOLDER)) return undefined
    const parcel = this.#waiting.get(path)
    this.#waiting.delete(path)
    if (!parcel) return new Response('Not found', { status: 404 })
    // Plain text passes the border as it is: its addresses are the page's already.
    return new Response(parcel.text, {
      headers: { 'content-type': 'text/plain;charset=utf-8', 'cache-control': 'no-store' },
    })
  }
}
