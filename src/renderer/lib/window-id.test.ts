import { expect, it } from 'vitest'
import { stubDesktop } from '../testing/desktop-stub.ts'
import { windowId } from './window-id.ts'

it('knows the application’s window again after a restart', () => {
  stubDesktop({})
  const first = windowId()
  sessionStorage.clear()
  expect(windowId()).toBe(first)
})
