import type { DesktopRunnerOptions, TerminatedEvent } from '@quorvane/native-runtime'

/** Design jobs from the API server end at once, with the reason. */
export function createDesktopStudioJobs({
  sessionToken,
}: {
  sessionToken(): string | null
}): DesktopRunnerOptions['studio'] {
  return async function* (): AsyncGenerator<TerminatedEvent> {
    if (!sessionToken()) throw new Error('Sign in to run design jobs on this Mac.')
    const message = 'Design jobs are not part of this version of Quorvane yet.'
    yield { type: 'terminated', outcome: { kind: 'failed', message } }
  }
}
