import { cronOfChecks, type Measure, type ObservationConfig } from './config.ts'

export const newMeasure = (label: string, fields: Partial<Measure> = {}): Measure => ({
  id: crypto.randomUUID(),
  label,
  purpose: '',
  role: 'outcome',
  status: 'active',
  metricId: null,
  definitionVersion: null,
  filters: {},
  window: { kind: 'rolling', days: 7 },
  baseline: { kind: 'previous_period' },
  criterion: { kind: 'none' },
  signalId: null,
  maturityNote: '',
  cadence: null,
  ...fields,
})

type Named = Pick<ObservationConfig, 'name' | 'guidance' | 'engine' | 'model' | 'timezone'>

/** Planned, and checked every day at nine, until somebody says otherwise. */
export const newObservation = (
  named: Named,
  fields: Partial<ObservationConfig['observation']> = {},
): ObservationConfig => ({
  version: 2,
  kind: 'scheduled',
  ...named,
  cronExpression: cronOfChecks(fields.checkTime ?? '09:00'),
  observation: {
    revision: 0,
    status: 'planned',
    missionId: null,
    startedAt: null,
    checkTime: '09:00',
    cadence: { everyDays: 1, mode: 'adaptive' },
    notifications: 'important',
    successCriteria: '',
    decideBy: null,
    measures: [],
    closingNote: null,
    ...fields,
  },
})
