// What changes without the founder: customers write in the support source, and waiting cases come due.
import type { Services } from '../context.ts'
import { workspacesWith } from '../integrations/connection.ts'
import { lookOften } from '../look-often.ts'
import { readTogether } from '../read-together.ts'
import { Refusal } from '../refusal.ts'
import type { CaseRow } from './case.ts'
import { importOf, importPage, isInUse } from './import-cases.ts'
import { type KnownSource, SUPPORT_KINDS, supportSourcesOf } from './known-sources.ts'
import { supportAgentsOf, wakeSupport } from './wake-support.ts'

/** A source that turns its pages in a circle must not keep the server busy for ever. */
const MOST_PAGES = 500

export function beginCheckBacks({ store }: Services) {
  const due = store.all<CaseRow>(
    `SELECT * FROM cases WHERE check_back_at <= ? AND state = 'open'`,
    store.now().toISOString(),
  )
  // An agent that is off looks once it is on again.
  for (const { id: caseId, workspace_id: workspaceId, check_back_at } of due)
    if (supportAgentsOf(store, workspaceId).some(({ enabled }) => enabled))
      store.write(touch => {
        wakeSupport(store, workspaceId, { caseId, type: 'check_back', ref: check_back_at! })
        touch({ workspaceId, entity: 'case', id: caseId })
      })
}

export const importNews = readTogether(async (services, isStopped) => {
  const { store } = services
  for (const id of workspacesWith(store, ...SUPPORT_KINDS))
    for (const source of supportSourcesOf(store, id))
      if (isInUse(store, id, source) && !importOf(store, id, source.address)?.paused)
        await importAll(services, id, source, isStopped)
})

async function importAll(
  services: Services,
  workspaceId: string,
  source: KnownSource,
  isStopped: () => boolean,
) {
  try {
    for (let pages = 0; pages < MOST_PAGES && !isStopped(); pages++) {
      const { more, skipped } = await importPage(services, workspaceId, source, { byItself: true })
      if (!more || skipped) break
    }
  } catch (cause) {
    // The founder reads in the inbox why it failed.
    if (!(cause instanceof Refusal) && !isStopped()) console.error('[cases]', cause)
  }
}

export const keepCasesCurrent = (services: Services) =>
  lookOften({ everySeconds: 60, name: 'cases' }, isStopped => {
    beginCheckBacks(services)
    return importNews(services, isStopped)
  })
