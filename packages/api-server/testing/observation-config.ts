import {
  type Measure,
  newMeasure,
  newObservation,
  type ObservationSettings,
} from '@quorvane/operating-contracts'

export const measureOf = (fields: Partial<Measure> = {}): Measure =>
  newMeasure('Bookings', { baseline: { kind: 'none' }, ...fields })

export const observationOfMeasures = (measures: Measure[], fields: Partial<ObservationSettings> = {}) =>
  newObservation(
    {
      name: 'Do more boaters book?',
      guidance: 'Watch whether more boaters book since the new map.',
      engine: 'claude',
      model: 'claude-opus-5-5',
      timezone: 'UTC',
    },
    { status: 'active', cadence: { everyDays: 7, mode: 'adaptive' }, measures, ...fields },
  )
