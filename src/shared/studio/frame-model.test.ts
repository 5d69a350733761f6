import { expect, test } from 'vitest'
import { artboardGuidance } from './artboards.ts'
import { parseDevicePresentation, resolveDevicePresentation } from './device-presentation.ts'
import { mediumForInstruction } from './media.ts'
import { emptyPageId, isEmptyPageId, pageIdFromEmptyPageId } from './screen.ts'
import { parseScreenViewport, viewportForScreen } from './viewport.ts'

test.each([
  ['a web and mobile app', 'mobile'],
  ['an iPad app for the web', 'tablet'],
  ['a macOS app with a web dashboard', 'desktop'],
  ['web-based invoicing', 'web'],
  ['websites about smartphones', 'mobile'],
  ['', 'mobile'],
])('the words of "%s" ask for %s', (instruction, id) => {
  expect(mediumForInstruction(instruction).id).toBe(id)
  expect(mediumForInstruction('Yes, in blue', instruction).id).toBe(id)
})

test.each([
  [1280, 820, 'desktop'],
  [1280, 821, 'web'],
  [1099, 2000, 'tablet'],
  [500, 500, 'mobile'],
  [500, 499, 'tablet'],
])('an old screen of %i by %i is a %s screen', (width, height, platform) => {
  expect(viewportForScreen({ width, height })).toEqual({ platform, width, height })
})

const viewport = { platform: 'web', width: 1, height: 4000 }
const VIEWPORT_SHAPE = 'Viewport must contain a platform, width and height'
const VIEWPORT_VALUES = 'Invalid viewport: use a supported platform and integer dimensions from 1 to 4000'

test.each([
  [null, VIEWPORT_SHAPE],
  [[], VIEWPORT_SHAPE],
  [{ ...viewport, width: 0 }, VIEWPORT_VALUES],
  [{ ...viewport, height: 4001 }, VIEWPORT_VALUES],
  [{ ...viewport, width: 390.5 }, VIEWPORT_VALUES],
  [{ ...viewport, width: '390' }, VIEWPORT_VALUES],
  [{ ...viewport, platform: 'toString' }, VIEWPORT_VALUES],
  [{ ...viewport, scale: 2 }, VIEWPORT_VALUES],
])('refuses the viewport %j', (value, message) => {
  expect(() => parseScreenViewport(value)).toThrow(message)
  expect(parseScreenViewport(viewport)).toEqual(viewport)
})

const DEVICE_VALUES = 'Invalid device platform, appearance, or time'
test.each([
  [null, 'Device presentation must be an object'],
  [{}, DEVICE_VALUES],
  [{ platform: 'ios', time: '24:00' }, DEVICE_VALUES],
  [{ platform: 'ios', time: '9:41 AM' }, DEVICE_VALUES],
  [{ platform: 'ios', appearance: null }, DEVICE_VALUES],
  [{ platform: 'ios', notch: true }, DEVICE_VALUES],
])('refuses the device %j', (value, message) => {
  expect(() => parseDevicePresentation(value)).toThrow(message)
})

const phone = { width: 390, height: 844 }
const web = { platform: 'web', width: 390, height: 844 } as const
test.each([
  ['a generated phone screen', 'screens/Home.tsx', phone, undefined, { platform: 'ios' }],
  ['an imported page', 'Home.html', phone, undefined, undefined],
  ['a file below a folder', 'screens/sub/Home.tsx', phone, undefined, undefined],
  ['a flat screen', 'screens/Home.tsx', { width: 390, height: 300 }, undefined, undefined],
  [
    'phone chrome on a web frame',
    'a.html',
    phone,
    { viewport: web, device: { platform: 'ios' } },
    { platform: 'none' },
  ],
  [
    'a dark browser bar',
    'a.html',
    phone,
    { viewport: web, device: { platform: 'browser', appearance: 'dark' } },
    { platform: 'browser', appearance: 'dark' },
  ],
  [
    "a source's own device",
    'a.html',
    phone,
    { device: { platform: 'browser' }, devices: { 'a.html': { platform: 'android', time: '09:41' } } },
    { platform: 'android', time: '09:41' },
  ],
] as const)('frames %s', (_, source, size, page, device) => {
  expect(resolveDevicePresentation(source, size, page)).toEqual(device)
})

test('offers the artboards in the form that the author copies', () => {
  expect(artboardGuidance().split('\n')).toHaveLength(5)
  expect(artboardGuidance().split('\n')[0]).toBe(
    '- iPhone: "viewport":{"platform":"mobile","width":390,"height":844},"device":{"platform":"ios"}',
  )
})

test('tells an empty page from a screen', () => {
  expect(pageIdFromEmptyPageId(emptyPageId('home'))).toBe('home')
  expect([isEmptyPageId('page:home'), isEmptyPageId('screen-home')]).toEqual([true, false])
})
