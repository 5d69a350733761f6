/** Names the Builds that go down with their initiative; nothing where none does. */
export function cancelledBuilds(builds: readonly { title: string }[]): string {
  if (!builds.length) return ''
  const these = builds.length === 1 ? 'This Build is' : 'These Builds are'
  return `${these} cancelled with it: ${builds.map(({ title }) => title).join(', ')}.`
}
