/*
 * Plays four build sessions up to four different points. In each, the clock is set back, the
 * founder starts the session and the agent reports what it did. How the function leaves off
 * decides the state: the agent ends and the founder marks the build completed, the agent ends with
 * a reason, or nobody ends it, with or without open prompts. The last build also needs an
 * initiative with tasks and an approved plan, which are made first.
 */
import { agreeOnPlan } from './agree-on-plan.ts'
import { calls } from './sample-agent.ts'
import { DAY, HOUR, noted, says, used, type WorkspaceScene } from './scene.ts'

/** Builds at work, waiting for permission, failed and completed; one of them without an initiative. */
export async function sampleBuilds(scene: WorkspaceScene) {
  await completed(scene)
  await failed(scene)
  await awaitingPermission(scene)
  await running(scene)
}

/**
 * Working directory and start of the absolute file paths; the failed build adds a suffix to it for
 * a folder next to this one.
 */
const FOLDER = '/Users/maren/code/tidewater'

async function completed({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(11 * DAY)
  const { sessionId } = await founder.startBuildSession({
    workspaceSlug,
    objective: 'Add a printable list of today’s arrivals',
    engine: 'codex',
    workingDirectory: FOLDER,
  })
  // The usage window resets four days from the real present, not from the eleven days ago at which
  // the clock stands, so it still lies ahead when the sample is made.
  await agent.reports(
    sessionId,
    used('codex/shell', 'Run the tests', { command: 'npm test' }, { output: '212 passed', exitCode: 0 }),
    used(
      'codex/apply_patch',
      'Change files',
      {
        changes: [
          { kind: 'add', path: `${FOLDER}/src/office/arrivals.tsx` },
          { path: `${FOLDER}/src/routes.ts` },
        ],
      },
      { value: 'Done' },
    ),
    says('The list is at **Office → Arrivals**, with a print button.'),
    { kind: 'usage', windows: [{ label: 'weekly', usedPercent: 38, resetsAt: inDays(4) }] },
  )
  await agent.ends(sessionId)
  await founder.updateBuildSession({ sessionId, completed: true })
}

async function failed({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(2 * DAY)
  const { sessionId } = await founder.startBuildSession({
    workspaceSlug,
    objective: 'Move the payout job to the new queue',
    workingDirectory: `${FOLDER}-worker`,
  })
  // The final true goes with the failed command; the calls that went well leave it out.
  await agent.reports(
    sessionId,
    used(
      'claude/Bash',
      'Install packages',
      { command: 'npm ci', description: 'Install packages' },
      'npm error code ENOTFOUND',
      true,
    ),
    noted('error', 'The packages could not be installed'),
  )
  await agent.ends(sessionId, 'The registry could not be reached from this machine.')
}

async function awaitingPermission({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(50)
  const { sessionId } = await founder.startBuildSession({
    workspaceSlug,
    objective: 'Clean up bookings that were never paid',
    workingDirectory: FOLDER,
  })
  // Two prompts in one report, with ids built from the session's id so that they differ from each
  // other and from those of other sessions. The turn is not ended, so both stay open. When the
  // founder answers one, attendSample still finds the other unanswered and does not hand the work
  // over yet.
  await agent.reports(
    sessionId,
    says('There are 318 unpaid bookings older than 30 days. I need your permission for the last step.'),
    {
      kind: 'prompt',
      id: `${sessionId}-delete`,
      asks: 'permission',
      toolName: 'Bash',
      input: {
        command: 'npm run bookings:delete -- --unpaid --older-than 30d',
        description: 'Delete 318 unpaid bookings from the test database',
      },
    },
    {
      kind: 'prompt',
      id: `${sessionId}-edit`,
      asks: 'permission',
      toolName: 'Edit',
      input: {
        file_path: `${FOLDER}/src/booking/expire.ts`,
        old_string: 'const KEEP_DAYS = 365',
        new_string: 'const KEEP_DAYS = 30',
      },
    },
  )
}

async function running({ founder, agent, clock, workspaceSlug }: WorkspaceScene) {
  clock.minutesAgo(3 * DAY)
  const { sessionId: missionId } = await founder.startMission({
    workspaceSlug,
    objective: 'A harbour master can move a boat to another berth with one drag.',
  })
  // Saves one task and gives back its id, which later tasks, the build and the plan change refer
  // to. Only one call is reported, so only the first result is read.
  const task = async (fields: Record<string, unknown>) => {
    const [made] = (await agent.reports(missionId, calls('save_task', { fields }))) as [{ taskId: string }]
    return made.taskId
  }
  await agent.reports(
    missionId,
    calls('update_initiative', {
      title: 'Move a boat with one drag',
      summary: 'Drag on the map; the boater hears of it at once.',
      nonGoals: ['Moving several boats at once', 'Moves between marinas'],
      stage: 'Proposed',
    }),
  )
  // Saved before the others because its id is the parent of three tasks, the dependency of the
  // message task and the task of the build.
  const drag = await task({
    title: 'Drag a boat on the map',
    description: 'Hold a boat, drag it to a free berth, let go. First with the mouse, then by touch.',
    outcome: 'A move takes three seconds.',
    acceptanceCriteria: 'Works on the office computer and on a phone in the rain.',
    status: 'in_progress',
    capability: 'build',
  })
  await task({ title: 'Show free berths that fit', parentId: drag, status: 'done' })
  await task({ title: 'Undo the last move', parentId: drag, status: 'in_progress' })
  // Keeps its id for the plan change below, which turns refusing into warning.
  const depth = await task({
    title: 'Refuse berths that are too shallow',
    parentId: drag,
    status: 'blocked',
  })
  const message = await task({
    title: 'Tell the boater',
    description: 'Send a push message and an e-mail after each move.',
    outcome: 'The boater knows the new berth before reaching the harbour.',
    acceptanceCriteria: 'One message a move, none when it is undone within a minute.',
    dependencyIds: [drag],
  })
  // This also ends the agent's turn, so the report after it belongs to the next one, in which the
  // plan counts as approved.
  await agreeOnPlan({ founder, agent, workspaceSlug }, missionId, {
    title: 'Plan for moving boats',
    content: PLAN,
    target: 'Nine moves out of ten need no phone call.',
    closeCondition: 'Measured over four weeks of the season.',
  })
  await agent.reports(
    missionId,
    says('The plan is locked. Start the first task whenever you like.'),
    calls('propose_build', { taskId: message, workingDirectory: FOLDER }),
  )
  await agent.ends(missionId)

  // From three days ago to two hours ago: planning is over before the build begins.
  clock.minutesAgo(2 * HOUR)
  const { sessionId } = await founder.startBuildSession({
    workspaceSlug,
    objective: 'Drag a boat on the map',
    missionId,
    taskId: drag,
    workingDirectory: FOLDER,
  })
  // Nine minutes before the real present, while the clock stands two hours back, so the activity
  // looks fresh.
  const at = new Date(Date.now() - 9 * 60_000).toISOString()
  // The plan change updates the blocked task by its id and creates another without one. No end
  // follows, so the session goes on running.
  await agent.reports(
    sessionId,
    noted('agent_note', 'Dragging works with the mouse. Touch is next.'),
    calls('save_goal', {
      title: 'A boat moves with one drag',
      outcome: 'The harbour master needs no second click and no phone call.',
      state: 'in_progress',
      nextStep: 'Long presses on a touch screen',
    }),
    used(
      'claude/Edit',
      'Change harbour-map.tsx',
      {
        file_path: `${FOLDER}/src/map/harbour-map.tsx`,
        old_string: 'onClick={open}',
        new_string: 'onPointerDown={lift}',
      },
      'ok',
    ),
    calls('propose_plan_change', {
      summary: 'Only 14 marinas have entered the depth of their berths, so a warning has to do for now.',
      edits: [
        {
          op: 'update',
          taskId: depth,
          fields: {
            title: 'Warn of berths that may be too shallow',
            description: 'Warn where the depth is known and too small; say nothing where it is not known.',
          },
        },
        { op: 'create', fields: { title: 'Ask marinas for the depth of their berths', priority: 'low' } },
      ],
    }),
    says('Dragging works with the mouse; I am at touch screens now.'),
    {
      kind: 'activity',
      agents: [
        {
          id: 'lead',
          name: 'Lead',
          role: 'lead',
          running: true,
          steps: 14,
          lines: [
            { at, kind: 'edit', text: 'src/map/harbour-map.tsx' },
            { at, kind: 'run', text: 'npm test -- map' },
            { at, kind: 'spawn', text: 'Touch tester' },
          ],
        },
        {
          id: 'touch',
          name: 'Touch tester',
          role: 'subagent',
          spawnedBy: 'Lead',
          running: true,
          steps: 3,
          lines: [{ at, kind: 'say', text: 'Trying long presses on a small screen' }],
        },
      ],
    },
    {
      kind: 'diff',
      diff: 'diff --git a/src/map/harbour-map.tsx b/src/map/harbour-map.tsx\n@@ -41,7 +41,7 @@\n   <Boat\n-    onClick={open}\n+    onPointerDown={lift}\n     berth={berth}\n',
    },
    {
      kind: 'usage',
      windows: [
        { label: 'current', usedPercent: 62, resetsAt: inDays(0.1) },
        { label: 'weekly', usedPercent: 78, resetsAt: inDays(3) },
      ],
    },
  )
}

/**
 * Takes fractions and counts from Date.now(), not from the scene's clock: 0.1 day is 8,640,000
 * milliseconds, or 2 hours and 24 minutes.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()

/**
 * Can stand below its use, since the builds are only played once the module has loaded.
 */
const PLAN = `# Plan for moving boats

Drag on the map first, messages second.

## Order
1. Mouse
2. Touch
3. Messages to the boater
`
