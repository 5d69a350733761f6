// Test files share one page, so that each test must leave it as a fresh window.
import '@testing-library/jest-dom/vitest'
import { cleanup, configure } from '@testing-library/react'
import { afterAll, afterEach, beforeEach, vi } from 'vitest'
import { forgetDrafts } from '../data/drafts/draft.ts'
import { sessionGate } from '../lib/session-gate.ts'
import { forgetVisits } from '../lib/visit-state.ts'
import { stubDesktop } from './desktop-stub.ts'
import { fillMissingPlatform } from './jsdom-gaps.ts'

fillMissingPlatform()
// A screen's first import may be slow on a busy machine; only a failing test waits this long.
configure({ asyncUtilTimeout: 15_000 })

beforeEach(() => {
  stubDesktop()
})

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  window.localStorage.clear()
  window.sessionStorage.clear()
  window.history.replaceState(null, '', '/')
  document.documentElement.removeAttribute('data-theme')
  delete window.desktop
  sessionGate.reset()
  forgetDrafts()
  forgetVisits()
})

// A screen still loading when its file ends would stay broken for every later file of this page.
afterAll(() => vi.dynamicImportSettled())
