/** The record of a design that nobody reviewed names the step that was left out; the founder reads a sentence. */
export const reviewWords = (summary: string): string =>
  summary
    .replace(/^Visual review unavailable at \w+\.$/, 'The designer did not review these screens itself.')
    .replace(/^No author review: .*$/, 'The design is on the canvas for you to look at.')
