import type { DesktopBridge } from '@shared/bridge.ts'

export type UpdateStep = 'idle' | 'checking' | 'downloading' | 'ready' | 'failed'

/** Finds and fetches the newer version; what fails is thrown as the sentence to show. */
export async function fetchUpdate(
  updates: DesktopBridge['updates'],
  onStep: (step: 'checking' | 'downloading') => void,
): Promise<void> {
  onStep('checking')
  if ((await updates.status()).status === 'downloaded') return
  const found = await updates.check()
  if (found.status === 'downloaded') return
  if (found.status === 'error') throw new Error(found.message || 'Could not check for an update.')
  if (found.status !== 'available')
    throw new Error('No newer Quorvane is published yet. Try again in a few minutes.')
  onStep('downloading')
  await updates.download()
}
