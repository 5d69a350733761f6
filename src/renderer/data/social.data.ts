import type { MediaRecord, SocialPost } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { failureMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'
import { useMissionBoard } from './mission-board.data.ts'
import { useRefresh } from './refresh.ts'

const NO_POSTS: SocialPost[] = []
const NO_ASSETS: MediaRecord[] = []

const useOwnWorkspace = () => {
  const workspace = useWorkspace()
  return workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken
}

export function useSocialAccounts() {
  const read = useQuery(useTRPC().listSocialAccounts.queryOptions(useOwnWorkspace()))
  return { state: read.data, ...loadState(read) }
}

export function useSocialPosts() {
  const read = useQuery(useTRPC().listSocialPosts.queryOptions(useOwnWorkspace()))
  return { posts: read.data?.posts ?? NO_POSTS, timezone: read.data?.timezone ?? null, ...loadState(read) }
}

export function useSocialPost(postId: string) {
  const own = useOwnWorkspace()
  const read = useQuery(
    useTRPC().getSocialPost.queryOptions(own === skipToken || !postId ? skipToken : { ...own, postId }, {
      retry: false,
    }),
  )
  return { post: read.data, ...loadState(read) }
}

/** The images and videos that a post can carry. */
export function useMediaLibrary() {
  const read = useQuery(useTRPC().listCreativeLibrary.queryOptions(useOwnWorkspace()))
  return { assets: read.data?.assets ?? NO_ASSETS, ...loadState(read) }
}

/** Growth conversations, closed ones included. */
export function useGrowthMissions() {
  const { missions, ...state } = useMissionBoard()
  return { missions: missions.filter(({ surface }) => surface === 'growth'), ...state }
}

const CHANGED = 'The post changed. Reload and try again.'

/** What the founder decides on a post. A failure stands in `error` until the next try. */
export function useSocialPostActions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const onSettled = () =>
    refresh(
      trpc.listSocialPosts.pathFilter(),
      trpc.getSocialPost.pathFilter(),
      trpc.listDecisionQueue.queryFilter({ workspaceSlug }),
    )
  const decision = useMutation(trpc.decideAction.mutationOptions())
  const cancelling = useMutation(trpc.cancelSocialPost.mutationOptions())
  const retrying = useMutation(trpc.retrySocialPost.mutationOptions())
  const settling = useMutation(trpc.settleSocialPost.mutationOptions())
  const proposal = useMutation(trpc.proposeSocialPost.mutationOptions({ onSettled }))
  const seen = ({ id, revision }: SocialPost) => ({
    workspaceSlug,
    postId: id,
    expectedRevision: revision,
  })
  const act = useMutation({
    mutationFn: (change: () => Promise<unknown>) => change(),
    onSettled,
  })

  async function give({ action }: SocialPost) {
    if (!action) throw new Error('This post has no approval to give.')
    const { dispatch } = await decision.mutateAsync({
      actionId: action.id,
      decision: 'approve',
      expectedActionHash: action.hash,
    })
    if (dispatch?.status === 'Failed')
      throw new Error(dispatch.resultSummary || 'The post was not published.')
  }

  return {
    busy: act.isPending || proposal.isPending,
    error: act.error && failureMessage(act.error, CHANGED),
    approve: (post: SocialPost) => act.mutate(() => give(post)),
    cancel: (post: SocialPost) => act.mutate(() => cancelling.mutateAsync(seen(post))),
    retry: (post: SocialPost) => act.mutate(() => retrying.mutateAsync(seen(post))),
    /** The founder looked at one network and says whether it stands there. */
    settle: (post: SocialPost, accountId: string, published: boolean) =>
      act.mutate(() => settling.mutateAsync({ ...seen(post), accountId, published })),
    propose: (draft: ApiInputs['proposeSocialPost']['draft'], requestKey: string) =>
      proposal.mutateAsync({ workspaceSlug, draft, requestKey }),
  }
}
export type SocialPostActions = ReturnType<typeof useSocialPostActions>
