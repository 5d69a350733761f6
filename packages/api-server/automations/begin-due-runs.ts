// Starts what is due. Whatever came while the server was off or the automation was busy is still due, once.
import type { ConversationRow } from '../conversations/conversation.ts'
import { lookOften } from '../look-often.ts'
import type { Store } from '../store/store.ts'
import { mayBegin, startTurn } from '../turns/speak.ts'
import { rests } from '../turns/tell-agent.ts'
import { isUnused } from '../workspaces/unused.ts'
import { type AutomationRow, IS_AUTOMATION } from './automation.ts'
import { IS_RESTED } from './rest.ts'
import { bringForward, passOver, setNextRun } from './schedule.ts'
import { isAtWork, startRun } from './start-run.ts'

const scheduled = (store: Store, now: string) =>
  store.all<AutomationRow>(
    `SELECT a.* FROM automations a WHERE a.enabled = 1 AND a.next_run_at IS NOT NULL AND ${IS_RESTED} AND ${IS_AUTOMATION}
     ORDER BY a.next_run_at`,
    now,
  )

export function beginDueRuns(store: Store) {
  goOnAfterDecisions(store)
  const now = store.now().toISOString()
  for (const automation of scheduled(store, now))
    attempt(() => {
      if (automation.next_run_at! > now) return bringForward(store, automation)
      if (isUnused(store, automation.workspace_id)) return passOver(store, automation)
      if (isAtWork(store, automation.id)) return
      store.write(touch => {
        setNextRun(store, automation)
        startRun(store, touch, automation, 'schedule')
      })
    })
  beginRunsOnEvents(store)
}

export function beginRunsOnEvents(store: Store) {
  const now = store.now().toISOString()
  const events = store.all<AutomationRow & { event_id: string; case_id: string | null }>(
    `SELECT a.*, min(e.rowid) AS came, e.id AS event_id, e.payload ->> 'caseId' AS case_id
     FROM automation_events e JOIN automations a ON a.id = e.automation_id
     WHERE e.conversation_id IS NULL AND a.enabled = 1 AND ${IS_RESTED} GROUP BY a.id, case_id ORDER BY came`,
    now,
  )
  for (const { event_id, case_id, ...automation } of events)
    attempt(() => {
      if (!isAtWork(store, automation.id, case_id))
        store.write(touch => startRun(store, touch, automation, 'event', { eventId: event_id }))
    })
}

/** A run that heard of a decision while its automation was at another one; one that still waits for an answer hears it there. */
function goOnAfterDecisions(store: Store) {
  const told = store.all<ConversationRow>(
    `SELECT c.* FROM conversations c JOIN automations a ON a.id = c.subject_id
     WHERE c.id IN (SELECT conversation_id FROM messages WHERE queued = 1) AND a.enabled = 1 AND ${IS_AUTOMATION}
       AND NOT EXISTS (SELECT 1 FROM runs WHERE conversation_id = c.id AND finished_at IS NULL)
     ORDER BY c.rowid`,
  )
  for (const run of told)
    if (mayBegin(store, run) && !rests(store, run))
      store.write(touch => startTurn(store, touch, run, 'decision'))
}

/** One automation that can't begin, as with a time zone this system doesn't know, must not keep the others. */
function attempt(begin: () => void) {
  try {
    begin()
  } catch (cause) {
    console.error('[automations]', cause)
  }
}

/** A network that is slow or away holds nothing up for longer. */
const NEWS_MS = 20_000

type Reading = () => Promise<unknown>

/** What came while the computer slept is read first: the morning's brief would say that nobody wrote. */
async function readFirst(store: Store, readings: readonly Reading[]) {
  const now = store.now().toISOString()
  if (!scheduled(store, now).some(({ id, next_run_at }) => next_run_at! <= now && !isAtWork(store, id)))
    return
  let timer: NodeJS.Timeout | undefined
  const enough = new Promise(resolve => {
    timer = setTimeout(resolve, NEWS_MS).unref()
  })
  // One that fails holds up no run, nor are the others left unread.
  const read = readings.map(reading => reading().catch(cause => console.error('[automations]', cause)))
  await Promise.race([Promise.all(read), enough]).finally(() => clearTimeout(timer))
}

export const keepTime = (store: Store, readings: readonly Reading[], mailBriefs?: () => Promise<void>) =>
  lookOften({ everySeconds: 15, name: 'automations' }, async isStopped => {
    await readFirst(store, readings)
    if (isStopped()) return
    beginDueRuns(store)
    void mailBriefs?.()
  })
