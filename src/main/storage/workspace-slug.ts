const SLUG = /^[a-z0-9]+(?:-[a-z0-9]+)*$/

/** Reads a workspace's slug from whatever a page sent. */
export function requireWorkspaceSlug(value: unknown): string {
  if (typeof value === 'string' && value.length <= 128 && SLUG.test(value)) return value
  throw new Error('Invalid workspace slug')
}
