const MEDIA_PATH = /^\/(media\/[\w-]+|users\/[\w-]+\/avatar|workspaces\/[\w-]+\/logo)$/

const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : null)

function onAppAddress(text: string, origin: string, apiBase: string): string {
  if (!/^\s*https?:/i.test(text) || !URL.canParse(text)) return text
  const url = new URL(text)
  if (url.origin !== origin || url.username || url.password || !MEDIA_PATH.test(url.pathname)) return text
  return apiBase + url.pathname + url.search
}

/**
 * The window may not load anything from the API server itself, so the media addresses inside an answer are
 * rewritten to pass through the main process, which adds the session.
 */
export function normalizeDesktopMedia(value: unknown, apiOrigin: string, apiBase: string): unknown {
  const origin = originOf(apiOrigin)
  if (!origin) return value
  const visit = (item: unknown): unknown => {
    if (typeof item === 'string') return onAppAddress(item, origin, apiBase)
    if (Array.isArray(item)) return item.map(visit)
    if (item === null || typeof item !== 'object') return item
    return Object.fromEntries(Object.entries(item).map(([key, member]) => [key, visit(member)]))
  }
  return visit(value)
}
