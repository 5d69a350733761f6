/** The intake is a discussion as well, which the founder goes on with later. `c` is its conversation. */
export const IS_DISCUSSION = `c.kind IN ('discussion', 'setup')`

export const isDiscussion = ({ kind }: { kind: string }) => kind === 'discussion' || kind === 'setup'
