import { expect, test } from 'vitest'
import { translateAddresses } from '../schemes/addresses.ts'
import type { DevToolsSession } from './devtools.ts'
import { followTabs, type HandOn, handOnFrom } from './stray-tabs.ts'

const addresses = translateAddresses(['quorvane-app'])
const OWN = addresses.toPage('quorvane-app://app/index.html')

interface Tab {
  targetId: string
  url: string
  openerId?: string
}

/** A browser that opens these tabs, and which of them were closed. */
async function openTabs(tabs: Tab[], handOn?: HandOn) {
  const closed: string[] = []
  let attached: (event: { targetInfo: Tab }) => void = () => {}
  const devtools = {
    on: (_: string, listener: typeof attached) => {
      attached = listener
    },
    tell: (_: string, { targetId }: Tab) => closed.push(targetId),
    send: async () => {},
  }
  await followTabs(devtools as unknown as DevToolsSession, addresses, handOn)
  for (const targetInfo of tabs) attached({ targetInfo })
  return closed
}

test.each<[string, Omit<Tab, 'targetId'>, boolean, (string | undefined)[]]>([
  [
    'a link from a letter or the browser’s menu',
    { url: 'https://example.com/a' },
    true,
    ['https://example.com/a'],
  ],
  ['a click on the browser’s icon', { url: 'chrome://newtab/' }, true, [undefined]],
  ['a page of the application in a tab of its own', { url: OWN }, true, []],
  ['a picture of the application', { url: addresses.toPage('quorvane-app://app/api/media/1') }, false, []],
  ['a window that a frame opened', { url: 'https://example.com', openerId: 'frame' }, true, []],
  ['the ground page of a window', { url: 'data:text/html,ground' }, false, []],
  ['an offscreen page, or one that a tool opened', { url: 'about:blank' }, false, []],
  ['what a page opened without an opener', { url: '' }, false, []],
  ['a page of the browser itself', { url: 'chrome://settings/' }, false, []],
])('%s', async (_, tab, isClosed, expected) => {
  const handedOn: (string | undefined)[] = []
  expect(await openTabs([{ targetId: '1', ...tab }], link => handedOn.push(link))).toEqual(
    isClosed ? ['1'] : [],
  )
  expect(handedOn).toEqual(expected)
})

test('a window of ours stays, wherever it went since', async () => {
  const window = { targetId: '1', url: 'data:text/html,ground' }
  expect(await openTabs([window, { ...window, url: OWN }], () => {})).toEqual([])
})

test('a tab that can be handed to nobody stays', async () => {
  expect(await openTabs([{ targetId: '1', url: 'https://example.com' }])).toEqual([])
})

const CHROME = '/Applications/Google Chrome.app'

test.each([
  [
    'darwin',
    `${CHROME}/Contents/MacOS/Google Chrome`,
    'https://a.example',
    ['-n', '-a', CHROME, '--args', 'https://a.example'],
  ],
  ['darwin', `${CHROME}/Contents/MacOS/Google Chrome`, undefined, ['-n', '-a', CHROME]],
  ['linux', '/usr/bin/chromium', 'https://a.example', 'https://a.example'],
  ['linux', '/usr/bin/chromium', undefined, undefined],
] as const)(
  'on %s the founder’s own browser opens what strayed into %s: %s',
  (platform, program, link, expected) => {
    let opened: unknown
    const start = async (_: string, args: string[]) => {
      opened = args
    }
    const openLink = (url: string) => {
      opened = url
    }
    handOnFrom(program, openLink, { platform, start })?.(link)
    expect(opened).toEqual(expected)
  },
)

test('a link never goes back to the browser that it strayed into', () => {
  expect(handOnFrom('/opt/homebrew/bin/chromium', () => {}, { platform: 'darwin' })).toBeUndefined()
})
