import { readFileSync } from 'node:fs'
import { act, renderHook } from '@testing-library/react'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { stubDesktop } from '../testing/desktop-stub.ts'
import { apply, read, useColorChoice } from './color-mode.ts'
import { accountDraftKey } from './draft-key.ts'
import { railShown, readRailChoices, useRailChoices } from './rail-choices.ts'

const root = document.documentElement

describe('colour mode', () => {
  test.each([
    ['light', 'light'],
    ['dark', 'dark'],
    ['system', undefined],
    ['sepia', undefined],
    [null, undefined],
  ])('a stored %j paints %j before and after the application starts', (stored, theme) => {
    if (stored) localStorage.setItem('qv-theme', stored)
    new Function(readFileSync('src/renderer/public/theme.js', 'utf8'))()
    expect(root.dataset.theme).toBe(theme)
    apply(read())
    expect(root.dataset.theme).toBe(theme)
  })

  test('the system decides until a choice is made, and the main process hears the result', () => {
    const setTheme = vi.fn()
    stubDesktop({ setTheme })
    vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
    expect(apply('system')).toBe('dark')
    const { result } = renderHook(useColorChoice)
    act(() => result.current.setChoice('light'))
    expect(result.current.choice).toBe('light')
    expect(localStorage.getItem('qv-theme')).toBe('light')
    expect(setTheme.mock.calls).toEqual([['dark'], ['light']])
  })
})

describe('optional studios of the rail', () => {
  const none = { video: 0, assets: 0, growth: 0, sales: 0 }
  test.each([
    ['nothing stored, no records', null, none, [false, false, false]],
    ['records show a studio', null, { ...none, assets: 1, sales: 2 }, [true, false, true]],
    [
      'a choice wins both ways',
      '{"/video":false,"/growth":true}',
      { ...none, video: 9 },
      [false, true, false],
    ],
    ['a text is no choice', '{"/sales":"true","/build":false}', none, [false, false, false]],
    ['unreadable text', '{"/sales":', { ...none, sales: 1 }, [false, false, true]],
  ])('%s', (_, stored, counts, shown) => {
    if (stored) localStorage.setItem('qv:rail:w1', stored)
    expect(Object.values(railShown(readRailChoices('w1'), counts))).toEqual(shown)
  })

  test('a choice counts in this window even when storage refuses it', () => {
    const { result } = renderHook(() => useRailChoices('w2'))
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('full')
    })
    act(() => result.current[1]('/sales', true))
    expect(result.current[0]).toEqual({ '/sales': true })
  })
})

test('drafts belong to one account, workspace and document', () => {
  expect(accountDraftKey('qv:work-draft', 'a', 'w', undefined)).toBe('qv:work-draft:v2:["a","w",null]')
  expect(() => accountDraftKey('qv:work-draft', 'a', '', 'd')).toThrow(
    'Draft storage requires an account and workspace identity',
  )
})

afterEach(() => {
  delete root.dataset.theme
})
