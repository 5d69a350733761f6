import {
  MEASURE_ROLES,
  measureCriterion,
  metricId,
  newMeasure,
  newObservation,
  startOfDay,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import type { AutomationRow } from '../automations/automation.ts'
import { addEvent } from '../conversations/events.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { knows, rememberLeft } from '../host-tools/known-version.ts'
import { metricSource } from '../insights/metric-source.ts'
import { notFound, Refusal } from '../refusal.ts'
import { MISSION, observationOf } from './observation.ts'
import { writeObservation } from './save-observation.ts'

const plan = z.object({
  name: z.string().trim().min(1).max(120),
  question: z.string().trim().min(1).max(12_000).describe('What is to be found out, and how to judge it.'),
  successCriteria: z.string().max(12_000).default(''),
  startsOn: z.iso
    .date()
    .optional()
    .describe(
      'The day on which what is watched was released, if it was. Without it, the day on which the founder starts it.',
    ),
  decideBy: z.iso.date().optional(),
  everyDays: z.int().min(1).max(365).default(7),
  measures: z
    .array(
      z.object({
        label: z.string().trim().min(1).max(160),
        purpose: z.string().max(4000).default(''),
        role: z.enum(MEASURE_ROLES),
        metricId: metricId
          .optional()
          .describe(
            'A metric that read_metrics lists; record_reading begins one that isn’t kept yet. Without it the founder can’t start.',
          ),
        days: z.int().min(1).max(366).default(7).describe('How many completed days each reading covers.'),
        target: measureCriterion
          .default({ kind: 'none' })
          .describe('Its value as people write it: 25 for 25%, 1250.5 for €1,250.50.'),
        maturityNote: z.string().max(4000).default(''),
      }),
    )
    .min(1)
    .max(20),
})

export const planObservation = agentTool({
  name: 'plan_observation',
  description:
    'Prepare how the outcome of this initiative will be watched after its release: one question with a few measures. The founder starts it; until then nothing is read.',
  input: plan,
  run({ services: { store }, touch, conversation }, { name, question, everyDays, measures, ...rest }) {
    const workspaceId = conversation.workspace_id
    const metrics = metricSource(store, workspaceId)?.metrics ?? []
    const { engine, model } = conversation
    const timezone = timezoneOf(store, workspaceId)
    // Prepared again, it is the same one, until the founder has changed or started it.
    const earlier = store
      .all<AutomationRow>(`SELECT * FROM automations WHERE ${MISSION} = ?`, conversation.id)
      .find(row => observationOf(row).name === name && observationOf(row).observation.status !== 'ended')
    const seen = earlier && observationOf(earlier).observation
    const before = [...(seen?.measures ?? [])]
    const config = newObservation(
      { name, guidance: question, engine, model, timezone },
      {
        missionId: conversation.id,
        cadence: { everyDays, mode: 'adaptive' },
        successCriteria: rest.successCriteria,
        startedAt: rest.startsOn ? startOfDay(rest.startsOn, timezone).toISOString() : null,
        decideBy: rest.decideBy ?? null,
        measures: measures.map(({ label, metricId = null, days, target, ...measure }) => {
          const metric = metrics.find(one => one.id === metricId)
          if (metricId && !metric) throw notFound('metric')
          // What the founder has begun to set up goes on at the same one.
          const at = before.findIndex(one => one.label === label)
          const [same] = at < 0 ? [] : before.splice(at, 1)
          return newMeasure(label, {
            ...(same && { id: same.id }),
            ...measure,
            metricId,
            definitionVersion: metric?.version ?? null,
            window: { kind: 'rolling', days },
            criterion: target,
          })
        }),
      },
    )
    const revision = seen?.revision ?? 0
    const isChanged =
      revision > 1 && !knows(store, conversation, { id: earlier!.id, versionId: String(revision) })
    if (seen && (seen.status !== 'planned' || isChanged))
      throw new Refusal(
        'CONFLICT',
        `“${name}” is there already, and the founder changes it under Observe. Tell them what should be otherwise.`,
      )
    const known = { known: earlier ?? null, earlier: null, revision }
    const id = writeObservation(store, touch, workspaceId, { ...known, config })
    rememberLeft(store, conversation, { id, versionId: String(revision + 1) })
    addEvent(store, conversation, {
      type: 'observation',
      title: `Prepared the observation ${name}`,
      resourceType: 'observation',
      resourceId: id,
    })
    return { observationId: id }
  },
})
