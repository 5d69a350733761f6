/**
 * Puts build statuses into words for the founder and makes links that carry the conversation's id
 * along as `setupReturn`. A status without words of its own is shown as it came.
 */
const STATUS = new Map([
  ['Resolved', 'Finished'],
  ['AwaitingInput', 'Waiting for you'],
  ['Active', 'Running'],
  ['Failed', 'Failed'],
  ['Cancelled', 'Stopped'],
])

export const setupBuildStatus = (status: string) => STATUS.get(status) ?? status

/** The shell then offers the way back to the conversation. */
const returning = (conversationId: string) => `setupReturn=${encodeURIComponent(conversationId)}`

export const buildRoom = (buildId: string, conversationId: string) =>
  `/build/${encodeURIComponent(buildId)}?${returning(conversationId)}`

/**
 * A route with a query is continued: `/a?b=1` becomes `/a?b=1&setupReturn=…`.
 */
export const connectRoute = (route: string, conversationId: string) =>
  `${route}${route.includes('?') ? '&' : '?'}${returning(conversationId)}`
