import { expect, test, vi } from 'vitest'
import { Lifecycle } from './lifecycle.ts'

test('quitting waits for whoever still works, and ends once they ask again', () => {
  const close = vi.fn(() => new Promise<void>(() => {}))
  const app = new Lifecycle({ packaged: false, version: '1', name: 'Test', argv: [], prepare() {}, close })
  let isBusy = true
  app.onQuitRequest(request => isBusy && request.hold())
  app.quit()
  expect(close).not.toHaveBeenCalled()
  isBusy = false
  app.quit()
  expect(close).toHaveBeenCalledOnce()
})
