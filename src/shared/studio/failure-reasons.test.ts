import { expect, test } from 'vitest'
import { failureReasons } from './failure-reasons.ts'

test.each([
  [
    "You've hit your 5-hour limit · resets 5:52pm (UTC)",
    ["You've hit your 5-hour limit · resets 5:52pm (UTC)"],
  ],
  [
    'screen-home: 2 console/load errors; 0 blocked assets\nscreen-home: console error: Uncaught ReferenceError: gone is not defined\n    at default (<preview-document>:251:2179)\nscreen-home: [dark-mode] html: Dark mode renders identically to light mode',
    ['Home: ReferenceError: gone is not defined', 'Home: Dark mode renders identically to light mode'],
  ],
  [
    'screens/Home.tsx:3:9 [literal-color] Use a known semantic color variable.\nscreens/Home.tsx:3:20 [literal-color] Use a known semantic color variable.',
    ['Home.tsx, line 3: Use a known semantic color variable.'],
  ],
  [
    'screen-home: [text-contrast] button.buy "Buy: now": 4.35:1 for #ffffff on #e91e63 at 13px/400; needs 4.5:1',
    ['Home: the text "Buy: now" is hard to read: its contrast is 4.35:1 and should be 4.5:1'],
  ],
  [
    'screen-home: [hit-target] a "More": 30x20px; the minimum is 24x24 and 44x44 is expected here',
    ['Home: the control "More" is too small to press: 30x20px'],
  ],
  [
    'Workspace preview failed: Workspace bundle failed: No end\nscreens/Home.tsx:1:30 No end',
    ['Home.tsx, line 1: No end'],
  ],
  [
    `screen-home: 2 console/load errors; 2 blocked assets
screen-home: console error: Loading the image 'https://a.example/b.png' violates the following Content Security Policy directive: "img-src data:". The action has been blocked.
screen-home: console error: Connecting to 'https://a.example/b.png': a design works from its own files alone.
screen-home: console error: Failed to load resource: net::ERR_BLOCKED_BY_CLIENT.Inspector
screen-home: blocked image asset https://a.example/b.png.
screen-home: blocked image asset img/c.png.`,
    [
      'Home: https://a.example/b.png is on the web, and a design works from its own files alone',
      'Home: the file img/c.png is missing',
    ],
  ],
  [
    `screen-home: blocked image asset screens/img/shot.png.
screen-home: blocked image asset img/our team.png.
screen-home: blocked image asset <blocked-file>.`,
    [
      'Home: the file shot.png is missing',
      'Home: the file img/our team.png is missing',
      'Home: it asks for something that is not among the design’s own files',
    ],
  ],
  [
    'Screen discovery failed: Page "Shop" references a missing screen: screens/Cart.tsx',
    ['Page "Shop" references a missing screen: Cart.tsx'],
  ],
  ['a\nb\nc\nd\ne', ['a', 'b', 'c', 'And 2 more.']],
  ['Native Studio author exited with code 1.', ['The designer exited with code 1.']],
  ['', []],
])('%j', (message, expected) =>
  expect(failureReasons(message, [{ id: 'screen-home', name: 'Home' }])).toEqual(expected),
)
