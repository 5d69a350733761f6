import type { InitiativeBuild } from '@quorvane/api-server'

type Cancelled = Pick<InitiativeBuild, 'title' | 'runStatus'>

/** Names the Builds that go down with their initiative; nothing where none does. */
export function cancelledBuilds(builds: readonly Cancelled[]): string {
  if (!builds.length) return ''
  const these = builds.length === 1 ? 'This Build is' : 'These Builds are'
  const ends = `${these} cancelled with it: ${builds.map(({ title }) => title).join(', ')}.`
  const haveBegun = builds.some(({ runStatus }) => runStatus !== null)
  // Nobody takes the changes back: a page that nobody wants any more would go online with the next upload.
  return haveBegun ? `${ends} What a Build changed in your files stays until you ask it to undo that.` : ends
}
