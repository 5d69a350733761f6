export async function runPackagedSmoke(_: unknown) {
  throw new Error('not yet')
}
