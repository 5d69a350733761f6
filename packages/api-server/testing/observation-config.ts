import { randomUUID } from 'node:crypto'
import type { Measure, ObservationConfig, ObservationSettings } from '@quorvane/operating-contracts'

export const measureOf = (fields: Partial<Measure> = {}): Measure => ({
  id: randomUUID(),
  label: 'Bookings',
  purpose: '',
  role: 'outcome',
  status: 'active',
  metricId: null,
  definitionVersion: null,
  filters: {},
  window: { kind: 'rolling', days: 7 },
  baseline: { kind: 'none' },
  criterion: { kind: 'none' },
  signalId: null,
  maturityNote: '',
  cadence: null,
  ...fields,
})

export const observationOfMeasures = (
  measures: Measure[],
  fields: Partial<ObservationSettings> = {},
): ObservationConfig => ({
  version: 2,
  kind: 'scheduled',
  name: 'Do more boaters book?',
  guidance: 'Watch whether more boaters book since the new map.',
  engine: 'claude',
  model: 'claude-opus-5-5',
  timezone: 'UTC',
  cronExpression: '',
  observation: {
    revision: 0,
    status: 'active',
    missionId: null,
    startedAt: null,
    checkTime: '09:00',
    cadence: { everyDays: 7, mode: 'adaptive' },
    notifications: 'important',
    successCriteria: '',
    decideBy: null,
    measures,
    closingNote: null,
    ...fields,
  },
})
