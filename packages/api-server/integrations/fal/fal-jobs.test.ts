import { expect, it } from 'vitest'
import { startFal } from '../../testing/fal-stand-in.ts'
import { jobState } from './fal-jobs.ts'

it('shows the key to nobody but fal, whatever addresses a job names', async () => {
  const [fal, other] = [await startFal(), await startFal()]
  const place = `${other.settings.queue}/bytedance/seedance-2.5/requests/1`
  const job = { requestId: '1', statusUrl: `${place}/status`, responseUrl: place }
  await expect(jobState({ addresses: fal.settings, key: fal.state.key }, job)).rejects.toThrow('not its own')
  expect(other.requests).toEqual([])
  await Promise.all([fal.close(), other.close()])
})
