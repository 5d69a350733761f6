import { expect, test } from 'vitest'
import { findBrowser } from './find-browser.ts'

test('on a Mac the everyday browser is left to the founder where there is another', () => {
  const installed = (...names: string[]) =>
    findBrowser(
      {},
      file => names.some(name => file === `/Applications/${name}.app/Contents/MacOS/${name}`),
      'darwin',
    )
  expect(installed('Google Chrome', 'Microsoft Edge')).toContain('Microsoft Edge')
  expect(installed('Google Chrome')).toContain('Google Chrome')
})
