/** States of a design whose end the agent that asked for it hears of. */
export const DESIGNING = ['queued', 'running', 'review']

/**
 * The initiative's agent ended its turn, or was stopped, and nothing is under way that would set it going again, though
 * its plan isn't done.
 */
export const standsStill = ({
  stage,
  latestRun,
  tasks,
  runningBuilds,
  pendingPrompts,
  designJobs,
}: {
  stage: string
  latestRun: { status: string } | null
  tasks: { total: number; done: number } | null
  runningBuilds: number
  pendingPrompts: number
  designJobs: { status: string }[]
}) =>
  stage === 'Executing' &&
  (latestRun?.status === 'Completed' || latestRun?.status === 'Stopped') &&
  !!tasks &&
  tasks.done < tasks.total &&
  !runningBuilds &&
  !pendingPrompts &&
  !DESIGNING.includes(designJobs[0]?.status ?? '')
