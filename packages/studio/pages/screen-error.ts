// The fast form of the component runtime names its own errors by number alone.
const RUNTIME_ERRORS: Record<string, string> = {
  31: 'An object was rendered as if it were text. Render one of its fields instead.',
  130: 'A component that does not exist was rendered. Check how it is imported and exported.',
  300: 'Fewer hooks ran than in the render before. A hook must not follow an early return.',
  301: 'Too many renders. A state change runs in every render.',
  310: 'More hooks ran than in the render before. A hook must not depend on a condition.',
}

/**
 * Anything can be thrown, so a value that is no Error is shown as its string. A message that
 * starts with "Minified React error #130" gives the sentence for 130; a number without an entry
 * leaves the message as it was.
 */
export function screenErrorText(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  const code = /^Minified React error #(\d+)/.exec(message)?.[1]
  return (code && RUNTIME_ERRORS[code]) || message
}
