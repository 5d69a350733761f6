import { expect, it } from 'vitest'
import { handleName } from './handles.ts'

it.each([
  ['ada', 'ada'],
  [' @ada ', 'ada'],
  ['ada.bsky.social', 'ada.bsky.social'],
  ['https://x.com/ada?s=20', 'ada'],
  ['x.com/ada/status/12', 'ada'],
  ['https://www.linkedin.com/in/ada-lind/', 'ada-lind'],
  ['https://www.tiktok.com/@ada', 'ada'],
  ['https://bsky.app/profile/ada.bsky.social', 'ada.bsky.social'],
  ['u/ada', 'ada'],
  ['@', ''],
  ['https://x.com', ''],
  ['https://facebook.com/profile.php?id=12', ''],
])('reads %j as “%s”', (written, name) => {
  expect(handleName(written)).toBe(name)
})
