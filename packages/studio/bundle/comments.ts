/** Block comments of a stylesheet or script; one that never ends is left as it is. */
export const replaceComments = (source: string, replacement: (comment: string) => string): string =>
  source.replace(/\/\*[\s\S]*?(?:(\*\/)|$)/g, (comment, end) => (end ? replacement(comment) : comment))
