import { afterEach, expect, it, vi } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { keepTime } from './begin-due-runs.ts'

let at: FounderAtWork
afterEach(async () => {
  vi.useRealTimers()
  await at.close()
})

it('reads what came over night before the morning’s runs begin, and waits for no slow or broken reading', async () => {
  let time = new Date('2026-03-04T05:00:00Z')
  at = await founderAtWork({ now: () => time })
  const { store } = at.services
  const config = {
    version: 2,
    kind: 'scheduled',
    cronExpression: '0 8 * * *',
    name: 'Digest',
    guidance: 'Write it.',
    engine: 'claude',
    model: 'claude-opus-5-5',
  } as const
  const { id } = await at.founder.saveAutomation({ workspaceSlug: at.workspaceSlug, config, enabled: true })
  const runs = () => store.all('SELECT id FROM conversations WHERE subject_id = ?', id).length
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })

  time = new Date('2026-03-05T09:00:00Z')
  let isRead = () => {}
  const readsLong = () => new Promise<void>(resolve => (isRead = resolve))
  const fault = new Error('unforeseen')
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  let stop = keepTime(store, [() => Promise.reject(fault), readsLong])
  await vi.advanceTimersByTimeAsync(5000)
  expect(runs()).toBe(0)
  isRead()
  await vi.advanceTimersByTimeAsync(0)
  stop()
  expect(runs()).toBe(1)
  expect(logged.mock.calls).toEqual([['[automations]', fault]])
  logged.mockRestore()

  store.write(() => store.run(`UPDATE runs SET status = 'Completed', finished_at = ?`, time.toISOString()))
  time = new Date('2026-03-06T09:00:00Z')
  stop = keepTime(store, [readsLong])
  await vi.advanceTimersByTimeAsync(20_000)
  stop()
  expect(runs()).toBe(2)
})
