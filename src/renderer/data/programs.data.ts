import type {
  ContentDecision,
  ContentFormat,
  ContentProgram,
  ContentProgramResults,
} from '@quorvane/api-server'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { failureMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'
import { useRequest } from './request.ts'

const NO_FORMATS: ContentFormat[] = []
const NO_PROGRAMS: ContentProgram[] = []
const NO_LESSONS: ContentDecision[] = []

const useOwn = () => {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  return workspaceSlug ? { workspaceSlug } : skipToken
}

export function useContentPrograms(enabled = true) {
  const trpc = useTRPC()
  const chosen = useOwn()
  const own = enabled ? chosen : skipToken
  const formats = useQuery(trpc.listContentFormats.queryOptions(own))
  const programs = useQuery(trpc.listContentPrograms.queryOptions(own))
  const [one, other] = [loadState(formats), loadState(programs)]
  return {
    formats: formats.data ?? NO_FORMATS,
    programs: programs.data ?? NO_PROGRAMS,
    loading: one.loading || other.loading,
    error: one.error ?? other.error,
    retry: () => Promise.all([one.retry(), other.retry()]),
  }
}

export function useContentProgram(id: string) {
  const own = useOwn()
  const read = useQuery(
    useTRPC().getContentProgram.queryOptions(own === skipToken || !id ? skipToken : { ...own, id }),
  )
  return { program: read.data ?? null, ...loadState(read) }
}

/** What the posts of a program earned. */
export function useContentProgramResults(programId: string) {
  const own = useOwn()
  const read = useQuery(
    useTRPC().getContentProgramResults.queryOptions(own === skipToken ? skipToken : { ...own, programId }),
  )
  const results: ContentProgramResults | null = read.data ?? null
  return { results, ...loadState(read) }
}

type Sent<Procedure extends keyof ApiInputs> = Omit<ApiInputs[Procedure], 'workspaceSlug'>

/** Each caller has its own flags. Every write settles once the screens show what it changed. */
export function useContentProgramActions() {
  const trpc = useTRPC()
  const cache = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const onSuccess = () =>
    Promise.all(
      [trpc.listContentFormats, trpc.listContentPrograms, trpc.getContentProgram].map(read =>
        cache.invalidateQueries(read.pathFilter()),
      ),
    )
  const format = useMutation(trpc.saveContentFormat.mutationOptions({ onSuccess }))
  const program = useMutation(trpc.saveContentProgram.mutationOptions({ onSuccess }))
  const state = useMutation(trpc.setContentProgramState.mutationOptions({ onSuccess }))
  const saveFormat = useRequest(format.mutateAsync)
  return {
    busy: [format, program, state].some(({ isPending }) => isPending),
    saveFormat: (document: Sent<'saveContentFormat'>['document']) => saveFormat({ workspaceSlug, document }),
    saveProgram: (input: Sent<'saveContentProgram'>) => program.mutateAsync({ ...input, workspaceSlug }),
    setState: (input: Sent<'setContentProgramState'>) => state.mutateAsync({ ...input, workspaceSlug }),
  }
}

/** The lessons of a program. */
export function useContentDecisions(programId: string) {
  const trpc = useTRPC()
  const cache = useQueryClient()
  const own = useOwn()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const read = useQuery(
    trpc.listContentDecisions.queryOptions(own === skipToken ? skipToken : { ...own, programId }),
  )
  const onSuccess = () =>
    cache.invalidateQueries(trpc.listContentDecisions.queryFilter({ workspaceSlug, programId }))
  const proposal = useMutation(trpc.proposeFounderContentDecision.mutationOptions({ onSuccess }))
  const decision = useMutation(trpc.decideContentLearning.mutationOptions({ onSuccess }))
  const propose = useRequest(proposal.mutateAsync)
  return {
    decisions: read.data?.decisions ?? NO_LESSONS,
    truncated: read.data?.truncated ?? false,
    ...loadState(read),
    busy: proposal.isPending || decision.isPending,
    propose: (lesson: Sent<'proposeFounderContentDecision'>['decision']) =>
      propose({ workspaceSlug, decision: lesson }),
    decide: ({ id, document }: ContentDecision, status: 'accepted' | 'rejected') =>
      decision.mutateAsync({ workspaceSlug, id, expectedRevision: document.revision, status }),
  }
}

const PROGRAM_NOT_SAVED = 'The program could not be saved.'
export const programFailure = (cause: unknown) => failureMessage(cause, PROGRAM_NOT_SAVED)
