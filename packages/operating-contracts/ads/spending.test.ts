import { expect, it } from 'vitest'
import { endsAtFor, fitLine, runDays } from './spending.ts'

const planned = (
  own: Partial<Parameters<typeof fitLine>[0]> = {},
  leftCents = 10_000,
  ceilingCents = 50_000,
) =>
  fitLine({
    dailyCents: 5000,
    endDay: '2025-04-10',
    now: new Date('2025-03-28T12:00:00Z'),
    timezone: 'UTC',
    ceiling: { ceilingCents, leftCents, currency: 'USD' },
    ...own,
  })

it.each<[string, ReturnType<typeof planned>, string | null]>([
  [
    'counts this month alone',
    planned(),
    'This could spend $200.00 in March; $100.00 is left under the ceiling.',
  ],
  ['counts an end on the last day alike', planned({ endDay: '2025-03-31' }, 19_999), planned({}, 19_999)],
  ['fits to the cent', planned({}, 20_000), null],
  ['wants a ceiling first', planned({}, 20_000, 0), 'Set a monthly ceiling before running an ad.'],
  [
    'counts the owner’s last evening of the month as one day',
    planned({ now: new Date('2025-04-01T03:30:00Z'), timezone: 'America/New_York' }, 5000),
    null,
  ],
  [
    'knows leap years',
    planned({ now: new Date('2024-02-28T12:00:00Z'), endDay: '2024-03-05' }, 10_000),
    null,
  ],
])('%s', (_what, told, expected) => expect(told).toBe(expected))

it.each([
  ['2025-03-12', 'America/New_York', '2025-03-13T04:00:00.000Z'],
  // The clocks skip this midnight.
  ['2025-09-06', 'America/Santiago', '2025-09-07T03:00:00.000Z'],
])('ends an ad at the midnight after %s in %s', (day, zone, instant) =>
  expect(endsAtFor(day, zone)).toBe(instant),
)

it('runs for no day once its last one has passed', () =>
  expect(runDays(new Date('2025-03-28T12:00:00Z'), '2025-03-20', 'UTC')).toBe(0))
