import { foreignContent, type Token } from 'parse5'

const ROOTS = ['svg', 'math']
/** In these the page's own elements go on. */
const HOLDS_PAGE = ['foreignobject', 'desc', 'title', 'mi', 'mo', 'mn', 'ms', 'mtext']

/** Follows the tags of a page through its drawings and formulas, where a "style" or "title" is no raw text. */
export class ForeignContent {
  readonly #open: string[] = []
  readonly #counts = new Map<string, number>()

  get isOpen(): boolean {
    return this.#open.length > 0 && ROOTS.includes(this.#open.at(-1)!)
  }

  /** Answers whether the element is one of the page itself. */
  enter(tag: Token.TagToken): boolean {
    const { tagName: name, selfClosing } = tag
    const isForeign = this.isOpen
    if (isForeign && foreignContent.causesExit(tag)) {
      while (this.isOpen) this.#close()
      return true
    }
    if (!selfClosing && (ROOTS.includes(name) || (isForeign && HOLDS_PAGE.includes(name)))) {
      this.#open.push(name)
      this.#counts.set(name, (this.#counts.get(name) ?? 0) + 1)
    }
    return !isForeign
  }

  leave({ tagName: name }: Token.TagToken): void {
    if (this.#open.length > 0 && this.#counts.get(name)) while (this.#close() !== name);
  }

  #close(): string {
    const name = this.#open.pop()!
    this.#counts.set(name, this.#counts.get(name)! - 1)
    return name
  }
}
