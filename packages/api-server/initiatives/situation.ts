import { actionReference } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { AutomationRow } from '../automations/automation.ts'
import { initiativeBuilds } from '../builds/initiative-builds.ts'
import { BUILDS } from '../builds/own-record.ts'
import { toldQuestion } from '../builds/pass-on-answer-tool.ts'
import type { InitiativeBuild } from '../builds/records.ts'
import { type ConversationRow, nameOf } from '../conversations/conversation.ts'
import { linksOf } from '../conversations/links.ts'
import type { LinkKind } from '../conversations/records.ts'
import { ledgerOf } from '../decisions/actions.ts'
import { IS_REPLACED } from '../designs/design-job.ts'
import { latestChecks } from '../observations/next-check.ts'
import { observationOf } from '../observations/observation.ts'
import { toldVerdict } from '../outcomes/outcomes.ts'
import { deadlineOf } from '../social/post.ts'
import type { Store } from '../store/store.ts'
import { cut, listed, localTime } from '../text.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { toldTask } from '../work/told-task.ts'
import { documentOf, type WorkRow } from '../work/work-rows.ts'
import { contractOf, initiativeOf } from './own-record.ts'
import type { SetupItem } from './records.ts'
import { setupItems } from './setup-items.ts'

const ENDED = new Map([
  ['COMPLETED', 'done'],
  ['CANCELLED', 'cancelled'],
])

/** Where an initiative stands, as its records have it. */
export const initiativeSituation: GivenSource = (store, conversation) => {
  const { id, workspace_id } = conversation
  const clock = (at: string) => localTime(at, timezoneOf(store, workspace_id))
  const contract = contractOf(initiativeOf(store, id))
  const verdict = toldVerdict(store, id)
  const sections = [
    `Stage: ${conversation.stage}`,
    verdict && `When the founder last resolved it: ${verdict}`,
    contract && `Approved outcome: ${contract.target}`,
    list(
      'Builds',
      initiativeBuilds(store, id).map(
        build =>
          `${build.title} (${build.id}): ${ENDED.get(build.status) ?? toldQuestion(store, build.id) ?? build.runStatus ?? waiting(build)}`,
      ),
    ),
    outOfSight(store, conversation),
    list('Designs', designsOf(store, id)),
    list(
      'Waiting for the founder’s decision',
      ledgerOf(store, id)
        .filter(action => action.status === 'Pending')
        .map(
          ({ id, kind, payload }) =>
            `${actionReference(kind, payload)} (proposal ${id})${deadlineOf(store, kind, payload, clock)}`,
        ),
    ),
    list(
      'Prepared to go on by itself',
      setupItems(store, id).map(item => `${item.name} (${item.kind}): ${standing(store, item, clock)}`),
    ),
    list('Documents of this initiative', documentsOf(store, id)),
    ...linkedRecords(store, id),
    tasksOf(store, id),
  ]
  return { text: `# Situation: ${nameOf(conversation)}\n${sections.filter(Boolean).join('\n')}`, sources: [] }
}

/** What the founder put into its hands, and how to look into it. */
const LINKED: Partial<Record<LinkKind, string>> = {
  support_case: 'It began with this customer’s case; read_cases tells it whole',
  sales_record: 'Leads and audiences of this initiative; read_sales tells one whole',
  media: 'Pictures and films for this initiative, by their mediaId; read_assets tells more',
}

function linkedRecords(store: Store, id: string): string[] {
  const links = linksOf(store, id)
  return Object.entries(LINKED).map(([kind, heading]) =>
    list(
      heading,
      links
        .filter(link => link.kind === kind)
        .slice(0, 50)
        .map(({ ref, title }) => `${title} (${ref})`),
    ),
  )
}

/** What was prepared here does nothing before the founder starts it, and is no longer watched once it ended. */
function standing(store: Store, { id, kind, enabled, status }: SetupItem, clock: (at: string) => string) {
  if (kind === 'automation') return enabled ? 'on' : 'off; only the founder turns it on'
  if (status === 'planned') return 'not started; nothing is read before the founder starts it'
  const [check] = latestChecks(store, id, 1)
  const { closingNote } = observationOf(
    store.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', id)!,
  ).observation
  return [
    status,
    check ? `last found ${clock(check.checkedAt)}: ${check.headline}` : 'no check yet',
    closingNote && `the founder’s closing note: ${cut(closingNote, 1000)}`,
  ]
    .filter(Boolean)
    .join('; ')
}

/**
 * Codex shows a planning agent its own folder with all that lies in it, and calls all else missing. On Windows it shows
 * the whole disk.
 */
function outOfSight(store: Store, { id, engine, working_directory: own }: ConversationRow): string {
  const isShown = (folder: string) => own !== null && `${folder}/`.startsWith(own.replace(/\/*$/, '/'))
  const folders = store
    .all<{ folder: string }>(
      `SELECT DISTINCT b.working_directory AS folder FROM ${BUILDS} WHERE b.initiative_id = ? AND b.working_directory LIKE '/%'`,
      id,
    )
    .filter(({ folder }) => !isShown(folder))
  return engine === 'codex' && folders.length
    ? `Builds worked in ${folders.map(({ folder }) => folder).join(' and ')}, too. You can’t look in there: “No such file” says nothing of what they delivered.`
    : ''
}

const waiting = ({ waitsFor }: InitiativeBuild) =>
  waitsFor?.length ? `begins after ${waitsFor.join(', ')}` : 'waits to begin'

const list = (title: string, lines: string[]) => (lines.length ? `${title}:\n${listed(lines)}` : '')

/** A plan that takes more is listed, and read task by task. */
const LONGEST_PLAN = 20_000

function tasksOf(store: Store, missionId: string): string {
  const tasks = store.all<WorkRow>(
    `SELECT * FROM work_items WHERE mission_id = ? AND is_task = 1 AND status <> 'cancelled' ORDER BY rowid LIMIT 200`,
    missionId,
  )
  const whole = tasks.map(task => toldTask(store, task)).join('\n\n')
  if (whole.length <= LONGEST_PLAN) return whole && `\n# Tasks of this initiative\n${whole}`
  return list(
    'Tasks; read_tasks tells what they ask for',
    tasks.map(task => {
      const { title, status, parentId } = documentOf(task)
      return `${parentId ? '(sub-task) ' : ''}${title} (${task.id}): ${status}`
    }),
  )
}

const designsOf = (store: Store, missionId: string) =>
  store
    .all<{ id: string; title: string; status: string; isReplaced: number }>(
      `SELECT d.id, d.title, d.status, ${IS_REPLACED} AS isReplaced
       FROM design_jobs d WHERE d.mission_id = ? ORDER BY d.asked DESC LIMIT 50`,
      missionId,
    )
    .map(
      ({ id, title, status, isReplaced }) =>
        `${title} (${id}): ${isReplaced ? 'replaced by a newer request, so nobody can approve it any more' : status}`,
    )

const documentsOf = (store: Store, conversationId: ConversationRow['id']) =>
  store
    .all<{ id: string; title: string }>(
      `SELECT DISTINCT a.id, a.title FROM links l JOIN artifacts a ON a.id = l.ref
       WHERE l.conversation_id = ? ORDER BY a.rowid DESC LIMIT 50`,
      conversationId,
    )
    .map(({ id, title }) => `${title} (${id})`)
