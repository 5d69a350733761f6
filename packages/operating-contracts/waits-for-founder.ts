// What waits for the founder besides the decisions in their queue, worked out once: Home shows it, and agents that report
// to the founder are told of it.
import { counted } from './actions/action-definition.ts'
import { DAY_MS } from './days.ts'

interface Named {
  id: string
  title: string
}

/** A row of the board. */
interface Initiative {
  id: string
  title: string | null
  objective: string
  stage: string
  surface: string | null
  latestRun: { status: string; errorMessage: string | null } | null
  restsSince: string | null
  runningBuilds: number
  buildsAwaitingReply: Named[]
  tasks: { total: number; done: number; waiting: number; blocked: number } | null
  ownTasks: Named[]
  tasksInReview: (Named & { buildId: string | null })[]
  pendingPrompts: number
  designJobs: { jobId: string; title: string; status: string; summary: string | null }[]
}

interface Build extends Named {
  status: string
  failure?: string | null
  initiative: Named | null
}

/** Of an initiative, its design or a Build. */
interface Decision {
  missionId?: string | null
  jobId?: string
  prompt?: { build?: Named }
}

export interface Waiting {
  id: string
  kind: 'design' | 'reply' | 'review' | 'task' | 'blocked'
  title: string
  context?: string
  detail: string
  href: string
  actionLabel: string
  /** Each thing that it counts, in its own place. */
  parts?: { id: string; title: string; href: string; actionLabel: string }[]
  tone: 'amb' | 'crit'
  /** The same for an agent: where, and what the founder is to do. */
  told: string
  /** Home leaves it out while something else may move its agent. A decision can be put off for days, so agents tell it. */
  onlyTold?: boolean
}

export const isClosed = (stage: string) => stage === 'Resolved' || stage === 'Abandoned'

/** Conversations that share the initiatives' record and have screens of their own. */
export const isDiscussion = (surface: string | null) =>
  surface === 'company_setup' || surface === 'company_discussion'

export const isUnderWay = ({ stage, surface }: Pick<Initiative, 'stage' | 'surface'>) =>
  !isClosed(stage) && !isDiscussion(surface)

/** `builds` are those that the founder neither accepted nor ended. */
export function waitsForFounder(
  board: readonly Initiative[],
  queue: readonly Decision[],
  builds: readonly Build[],
  now = new Date(),
): Waiting[] {
  const decided = new Set(queue.flatMap(row => [row.missionId, row.jobId]))
  const prompting = new Set(queue.map(row => row.prompt?.build?.id))
  const initiatives = board.filter(isUnderWay)
  const failed = builds.filter(({ status }) => status === 'FAILED')
  // The board names those of its initiatives.
  const asking = builds.filter(
    ({ id, status, initiative }) =>
      status === 'AWAITING_INPUT' &&
      !prompting.has(id) &&
      !initiatives.some(row => row.id === initiative?.id),
  )
  return [
    ...initiatives.flatMap(row => waitsIn(row, decided, failed, now)),
    ...asking.map(replyToBuild),
    ...failed.map(build =>
      waits(ofBuild(build), 'blocked', 'see why it failed', {
        detail: build.failure?.trim() || 'This Build failed before finishing.',
        actionLabel: 'Open Build',
        tone: 'crit',
      }),
    ),
  ]
}

function waitsIn(
  row: Initiative,
  decided: ReadonlySet<unknown>,
  failedBuilds: Build[],
  now: Date,
): Waiting[] {
  const { id, latestRun, tasks } = row
  const [design] = row.designJobs
  const title = row.title || row.objective
  const href = `/initiatives/${id}`
  const place = { id, title, href, name: `[${title}](${href})` }
  // Its agent hears of the end of each of these, and goes on by itself.
  const goesOn =
    row.pendingPrompts > 0 ||
    row.runningBuilds > 0 ||
    ['queued', 'running', 'review'].includes(design?.status ?? '') ||
    decided.has(id)
  const hasFailed = latestRun?.status === 'Failed'
  const waiting = [
    design?.status === 'review' &&
      !decided.has(design.jobId) &&
      waits(place, 'design', `review its design “${design.title}”`, {
        id: `design-${design.jobId}`,
        title: design.title,
        context: title,
        detail: design.summary || 'Your design is ready to review before implementation starts.',
        href: `${href}?review=design-${encodeURIComponent(design.jobId)}`,
        actionLabel: 'Review design',
      }),
    latestRun?.status === 'AwaitingInput' &&
      !row.pendingPrompts &&
      waits(place, 'reply', `answer its agent${goesOn ? ', in its conversation' : ''}`, {
        detail: 'Quorvane is waiting for your reply to continue.',
        actionLabel: 'Reply',
        ...(goesOn && { onlyTold: true }),
      }),
    ...row.buildsAwaitingReply.map(build => replyToBuild({ ...build, initiative: { id, title } })),
    tasks?.waiting &&
      waits(place, 'review', `review what was built for ${counted(tasks.waiting, 'task')}`, {
        detail:
          tasks.waiting === 1
            ? 'A task is in review and waits on you.'
            : `${tasks.waiting} tasks are in review and wait on you.`,
        actionLabel: 'Review',
        // What a Build made is seen and accepted there, with all that belongs to the task.
        parts: row.tasksInReview.map(({ buildId, ...task }) =>
          buildId
            ? { ...task, href: `/build/${buildId}`, actionLabel: 'Open Build' }
            : { ...task, href: taskPage(task), actionLabel: 'Open task' },
        ),
      }),
    ...row.ownTasks.map(task =>
      waits(place, 'task', `do their own task “${task.title}”`, {
        id: `task-${task.id}`,
        title: task.title,
        context: title,
        detail: 'The plan leaves this task to you. Mark it as done when it is.',
        href: taskPage(task),
        actionLabel: 'Open task',
      }),
    ),
    (hasFailed || tasks?.blocked) &&
      waits(place, 'blocked', `see ${hasFailed ? 'why its latest turn failed' : 'what blocks it'}`, {
        detail: [
          hasFailed && (latestRun.errorMessage?.trim() || 'The latest turn failed before finishing.'),
          tasks?.blocked &&
            (tasks.blocked === 1 ? 'A task is blocked.' : `${tasks.blocked} tasks are blocked.`),
        ]
          .filter(Boolean)
          .join(' · '),
        actionLabel: hasFailed ? 'Retry in room' : 'Review blocker',
        tone: 'crit',
      }),
  ].filter(one => !!one)
  if (waiting.length || goesOn || failedBuilds.some(({ initiative }) => initiative?.id === id)) return waiting
  // Whoever wanted to wait is reminded a week later.
  if (row.restsSince && now.getTime() - Date.parse(row.restsSince) < 7 * DAY_MS) return []
  const left = tasks && row.stage === 'Executing' ? tasks.total - tasks.done : 0
  if (!left || !['Completed', 'Stopped'].includes(latestRun?.status ?? '')) return []
  return [
    waits(place, 'reply', 'say how to go on: its plan isn’t done, and nothing is under way', {
      id: `left-${id}`,
      detail: `Nothing is under way here, and the plan has ${counted(left, 'task')} left. Say how to go on.`,
      actionLabel: 'Go on',
    }),
  ]
}

const taskPage = ({ id }: Named) => `/product/${encodeURIComponent(id)}`

/** No link leads an agent's reader to a Build, but one to its initiative, where they can answer it too. */
const inInitiative = ({ initiative }: Pick<Build, 'initiative'>) =>
  initiative ? `, in [${initiative.title}](/initiatives/${initiative.id})` : ''

const replyToBuild = (build: Omit<Build, 'status'>) =>
  waits(ofBuild(build), 'reply', `answer its agent${inInitiative(build)}`, {
    detail: 'This Build is waiting for your reply to continue.',
    actionLabel: 'Reply',
  })

const ofBuild = ({ id, title, initiative }: Omit<Build, 'status'>) => ({
  id,
  title,
  href: `/build/${id}`,
  ...(initiative && { context: initiative.title }),
  name: `The Build “${title}”`,
})

const waits = (
  { name, ...place }: Pick<Waiting, 'id' | 'title' | 'href' | 'context'> & { name: string },
  kind: Waiting['kind'],
  toDo: string,
  own: Pick<Waiting, 'detail' | 'actionLabel'> & Partial<Waiting>,
): Waiting => ({ ...place, id: `${kind}-${place.id}`, kind, tone: 'amb', told: `${name}: ${toDo}`, ...own })
