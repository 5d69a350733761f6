/** The most that a turn is told of one kind of thing. */
export const LISTED = 40
