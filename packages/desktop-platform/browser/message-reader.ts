// A page decides how long the browser's messages about it are: a hundred megabytes written to the console arrive here
// in one. Beyond the bound only the two ends of a message are kept, which say what it was and whom it was about.

const LONGEST_MESSAGE = 128 * 1024 * 1024
const KEPT_END = 1024

export interface CutMessage {
  start: string
  end: string
}

/** Messages are ended by a zero byte each, and arrive in pieces of any size. */
export class MessageReader {
  readonly #take: (message: string) => void
  readonly #takeCut: (message: CutMessage) => void
  readonly #longest: number
  #pieces: Buffer[] = []
  #length = 0
  #start: Buffer | undefined

  constructor(
    take: (message: string) => void,
    takeCut: (message: CutMessage) => void,
    longest = LONGEST_MESSAGE,
  ) {
    this.#take = take
    this.#takeCut = takeCut
    this.#longest = longest
  }

  read(chunk: Buffer): void {
    let from = 0
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, from)) {
      this.#add(chunk.subarray(from, end))
      this.#finish()
      from = end + 1
    }
    if (from < chunk.length) this.#add(chunk.subarray(from))
  }

  #add(piece: Buffer): void {
    this.#pieces.push(piece)
    this.#length += piece.length
    if (this.#length <= this.#longest) return
    const kept = Buffer.concat(this.#pieces)
    // A copy: a view would keep all of it in memory.
    this.#start ??= Buffer.from(kept.subarray(0, KEPT_END))
    this.#pieces = [Buffer.from(kept.subarray(-KEPT_END))]
  }

  #finish(): void {
    const message = Buffer.concat(this.#pieces).toString('utf8')
    const start = this.#start?.toString('utf8')
    this.#pieces = []
    this.#length = 0
    this.#start = undefined
    if (start === undefined) this.#take(message)
    else this.#takeCut({ start, end: message })
  }
}
