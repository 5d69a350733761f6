import { expect, it } from 'vitest'
import { notification } from '../testing/records.ts'
import { mapNotification, shouldBanner } from './notifications.model.ts'

it.each([
  ['run_failed', '/initiatives/1', 'crit', 'initiative'],
  ['constructor', '/buildings', null, 'build'],
  ['reply_pending', '/company', 'amb', 'other'],
])(
  'a notification of kind %s routed to %s has the tone %s and the surface %s',
  (kind, route, tone, surface) => {
    expect(mapNotification(notification({ kind, route }))).toMatchObject({ tone, surface })
  },
)

const HERE = { focused: true, bannersEnabled: true }
it.each([
  ['/initiatives/abc?review=1', { ...HERE, pathname: '/initiatives/abc' }, true],
  ['/initiatives/abc?review=1', { ...HERE, pathname: '/initiatives/abc?review=1' }, false],
  ['/operations/cases/c?review=1', { ...HERE, pathname: '/operations/cases/c' }, true],
  ['/assets?generation=7', { ...HERE, pathname: '/assets' }, false],
  ['/assets?generation=7', { ...HERE, pathname: '/assets?generation=9' }, true],
  ['/assets', { ...HERE, focused: false, pathname: '/assets' }, true],
  ['/assets', { ...HERE, bannersEnabled: false, pathname: '/' }, false],
])('whether an item for %s banners at %j: %s', (route, context, banners) => {
  expect(shouldBanner(notification({ route }), context)).toBe(banners)
  expect(shouldBanner(notification({ route, readAt: '2026-03-02T12:00:00.000Z' }), context)).toBe(false)
})
