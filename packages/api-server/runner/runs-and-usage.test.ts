import { expect, it } from 'vitest'
import { founderAtWork } from '../testing/founder-at-work.ts'

it('empties a window of the plan once it was reset', async () => {
  let now = '2026-03-10T12:00:00.000Z'
  const at = await founderAtWork({ now: () => new Date(now) })
  try {
    const { sessionId } = await at.founder.startMission({
      workspaceSlug: at.workspaceSlug,
      objective: 'Count',
    })
    const current = { label: 'current', usedPercent: 95, resetsAt: '2026-03-10T15:00:00.000Z' }
    // So Claude's own service writes it.
    const weekly = { label: 'weekly', usedPercent: 40, resetsAt: '2026-03-14T15:00:00.943648+00:00' }
    await at.agent.reports(sessionId, { kind: 'usage', windows: [current, weekly] })
    expect(await at.founder.getPlanUsage()).toEqual({ claude: { windows: [current, weekly] }, codex: null })
    now = current.resetsAt
    const unused = { label: 'current', usedPercent: 0, resetsAt: null }
    expect(await at.founder.getPlanUsage()).toEqual({ claude: { windows: [unused, weekly] }, codex: null })
  } finally {
    await at.close()
  }
})
