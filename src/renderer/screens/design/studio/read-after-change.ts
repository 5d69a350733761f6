import type { QueryClient, QueryKey } from '@tanstack/react-query'

/**
 * Reads again what is shown. An answer on its way may be older than the change, so that another read follows it;
 * it isn't cut off, or an author who writes without a pause would never be seen.
 */
export async function readAfterChange(client: QueryClient, queryKey: QueryKey) {
  const readShown = () => client.refetchQueries({ queryKey, type: 'active' }, { cancelRefetch: false })
  if (client.isFetching({ queryKey, type: 'active' })) await readShown()
  await readShown()
}
