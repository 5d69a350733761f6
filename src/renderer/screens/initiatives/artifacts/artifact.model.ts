/*
 * Small pure helpers for artifacts: words for a version's source, the text without a repeated
 * heading, and the route of types shown elsewhere.
 */
import { humanize } from '../../../lib/display-case.ts'

const SOURCE_LABEL = new Map([
  ['initial', 'Created'],
  ['user_edit', 'Founder'],
  ['llm', 'Operator'],
  ['llm_override', 'Operator'],
  ['agent_run', 'Agent'],
  ['restore', 'Restore'],
])

export const sourceLabel = (source: string) => SOURCE_LABEL.get(source) ?? humanize(source)

/** The title stands above the document already. */
export function stripDuplicateHeading(title: string, content: string): string {
  // Anchored to the very start and needing a line break after the heading; the blank lines that
  // follow go too, so "## letter  \n\nx" under "Letter" leaves "x".
  const heading = /^#{1,3}[ \t]([^\r\n]*)(?:\r?\n)+/.exec(content)
  const same = heading?.[1]?.trim().toLowerCase() === title.trim().toLowerCase()
  return heading && same ? content.slice(heading[0].length) : content
}

/** Kinds of artifact that have a screen of their own. */
export function ownScreen({ id, type }: { id: string; type: string }): string | null {
  const address = encodeURIComponent(id)
  if (type === 'business_measurement') return `/insights?snapshot=${address}`
  return type === 'video_project' ? `/video/${address}` : null
}
