// Every happening, tried against everyone that follows it, while a window stands open.
import { afterEach, describe, expect, it } from 'vitest'
import type { FOLLOWERS } from '../followers.ts'
import { OpenWindow } from '../testing/open-window/open-window.ts'
import { adCases, socialCases } from './testing/accounts.ts'
import { automationCases } from './testing/automations.ts'
import { buildCases } from './testing/builds.ts'
import { caseCases } from './testing/cases.ts'
import { decisionCases } from './testing/decisions.ts'
import { designCases } from './testing/designs.ts'
import { insightsCases } from './testing/insights.ts'
import { observationCases } from './testing/observations.ts'
import { productionCases } from './testing/productions.ts'
import { programCases } from './testing/programs.ts'
import { salesCases } from './testing/sales.ts'
import { type Case, type CasesOf, setStage } from './testing/stage.ts'
import { turnCases } from './testing/turns.ts'
import { workCases } from './testing/work.ts'

const CASES: { [Name in keyof typeof FOLLOWERS]: CasesOf<(typeof FOLLOWERS)[Name]> } = {
  turns: turnCases,
  builds: buildCases,
  work: workCases,
  designs: designCases,
  decisions: decisionCases,
  insights: insightsCases,
  observations: observationCases,
  programs: programCases,
  productions: productionCases,
  automations: automationCases,
  sales: salesCases,
  social: socialCases,
  ads: adCases,
  cases: caseCases,
}

let close = async () => {}
afterEach(() => close())

describe.each(Object.entries(CASES))('%s follow', (_, kinds: Record<string, Record<string, Case>>) => {
  const cases = Object.entries(kinds).flatMap(([kind, ways]) =>
    Object.entries(ways).map(([way, tried]) => ({ what: `${kind} ${way}`, tried })),
  )
  it.each(cases)('$what', async ({ tried }) => {
    const stage = await setStage()
    const window = new OpenWindow(stage.services, stage.founder)
    close = async () => {
      window.close()
      await stage.close()
    }
    await window.show({ workspaceId: stage.workspace.id, workspaceSlug: stage.workspaceSlug })
    await tried(stage)
    expect(Object.fromEntries(window.missed)).toEqual({})
  })
})
