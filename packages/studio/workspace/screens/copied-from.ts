/** Of the names in a screen's tags that it shares with the one that it was copied from. */
const LEAST_SHARED = 0.6

/** A copy gets other words, perhaps in another language; its elements, classes and addresses stay. */
const markupNames = (source: string): Set<string> =>
  new Set((source.match(/<[a-z][^<>]*/gi) ?? []).join(' ').match(/[\w-]{3,}/g))

/** The screen that another one was most likely copied from. */
export function copiedFrom(
  text: string,
  screens: readonly string[],
  textOf: (screen: string) => string,
): string | undefined {
  const names = markupNames(text)
  const shares = screens.map(screen => {
    const others = markupNames(textOf(screen))
    const shared = [...names].filter(name => others.has(name)).length
    return { screen, shared: shared / names.size, alike: shared / (names.size + others.size - shared) }
  })
  return shares.filter(({ shared }) => shared >= LEAST_SHARED).sort((a, b) => b.alike - a.alike)[0]?.screen
}
