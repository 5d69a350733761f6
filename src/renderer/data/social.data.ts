import type {
  MediaRecord,
  OutsidePost,
  SocialPost,
  SocialProfile,
  SocialResultRow,
} from '@quorvane/api-server'
import type { SocialPlatform } from '@quorvane/operating-contracts'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC, useTRPCClient } from '../lib/api.ts'
import { failureMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { useFailure } from './drafts/late-failure.ts'
import { loadState } from './load-state.ts'
import { useMissionBoard } from './mission-board.data.ts'
import { useRefresh } from './refresh.ts'

const NO_POSTS: SocialPost[] = []
const NO_PROFILES: SocialProfile[] = []
const NO_RESULTS: SocialResultRow[] = []
const NO_OUTSIDE: OutsidePost[] = []
const NO_ASSETS: MediaRecord[] = []

const useOwnWorkspace = () => {
  const workspace = useWorkspace()
  return workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken
}

export function useSocialAccounts() {
  const read = useQuery(useTRPC().listSocialAccounts.queryOptions(useOwnWorkspace()))
  return { state: read.data, ...loadState(read) }
}

/** The profiles that a key of the publishing service reaches. */
export function useSocialProfiles(connectionId: string | null) {
  const own = useOwnWorkspace()
  const read = useQuery(
    useTRPC().listSocialProfiles.queryOptions(
      own === skipToken || !connectionId ? skipToken : { ...own, connectionId },
    ),
  )
  const state = loadState(read)
  return {
    profiles: read.data ?? NO_PROFILES,
    ...state,
    loading: Boolean(connectionId) && state.loading,
  }
}

const ACCOUNTS_CHANGED = 'The social connection changed. Reload and try again.'

/** What the founder does with the accounts of a connection. A failure stands in `error` until the next try. */
export function useSocialAccountActions(connectionId: string) {
  const trpc = useTRPC()
  const api = useTRPCClient()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const act = useMutation({
    mutationFn: (change: () => Promise<unknown>) => change(),
    onSettled: () => refresh(trpc.listSocialAccounts.pathFilter()),
  })
  const { mutate, mutateAsync } = act
  const given = { workspaceSlug, connectionId }
  return {
    busy: act.isPending,
    error: act.error && failureMessage(act.error, ACCOUNTS_CHANGED),
    /** All that are chosen, as the founder saw the choice. */
    save: (expectedRevision: number, accountIds: string[]) =>
      mutate(() => api.setSocialAccounts.mutate({ ...given, expectedRevision, accountIds })),
    setProfile: (profileId: string) => mutate(() => api.setSocialProfile.mutate({ ...given, profileId })),
    refreshAccounts: () => mutate(() => api.refreshSocialAccounts.mutate(given)),
    /** The page on which the founder signs in to a network; none when it failed. */
    connect: async (platform: SocialPlatform, adsFor?: string): Promise<string | null> => {
      let url: string | null = null
      await mutateAsync(async () => {
        url = (await api.startSocialConnect.mutate({ ...given, platform, ...(adsFor && { adsFor }) })).url
      }).catch(() => {})
      return url
    },
  }
}

export function useSocialPosts(enabled = true) {
  const own = useOwnWorkspace()
  const read = useQuery(useTRPC().listSocialPosts.queryOptions(enabled ? own : skipToken))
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

/** Where a film is posted or is to be; of a production, with any of its cuts. */
export function useFilmPosts(mediaId: string | undefined) {
  const own = useOwnWorkspace()
  const read = useQuery(
    useTRPC().listFilmPosts.queryOptions(own === skipToken || !mediaId ? skipToken : { ...own, mediaId }),
  )
  return read.data ?? NO_POSTS
}

/** What each published post earned on each account. */
export function useSocialResults() {
  const read = useQuery(useTRPC().listSocialResults.queryOptions(useOwnWorkspace()))
  return { rows: read.data?.rows ?? NO_RESULTS, note: read.data?.note ?? null, ...loadState(read) }
}

/** The networks themselves are asked, so an answer is good for a while. */
const FIVE_MINUTES = 300_000

/** Posts on the company's accounts that weren't made here. */
export function useOutsidePosts() {
  const read = useQuery(
    useTRPC().listOutsidePosts.queryOptions(useOwnWorkspace(), { retry: false, staleTime: FIVE_MINUTES }),
  )
  return { rows: read.data?.outside ?? NO_OUTSIDE, error: read.data?.outsideError ?? loadState(read).error }
}

/** What each channel brought, by the company's own metrics. */
export function useChannelResults() {
  const read = useQuery(useTRPC().listChannelResults.queryOptions(useOwnWorkspace(), { retry: false }))
  return { results: read.data ?? null, error: loadState(read).error }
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

/** What the founder decides on a post, or on any of them. A failure stands in `error` until the next try. */
export function useSocialPostActions(postId = 'all') {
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
  const [error, setError] = useFailure(`post ${workspaceSlug} ${postId}`)
  const act = useMutation({
    mutationFn: (change: () => Promise<unknown>) => change(),
    onMutate: () => setError(null),
    onError: cause => setError(failureMessage(cause, CHANGED)),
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
    error,
    approve: (post: SocialPost) => act.mutate(() => give(post)),
    cancel: (post: SocialPost) => act.mutate(() => cancelling.mutateAsync(seen(post))),
    retry: (post: SocialPost) => act.mutate(() => retrying.mutateAsync(seen(post))),
    /** The founder looked at one network and says whether it stands there. */
    settle: (post: SocialPost, accountId: string, published: boolean) =>
      act.mutate(() => settling.mutateAsync({ ...seen(post), accountId, published })),
    /** `insteadOf` is the post that it corrects. */
    propose: (draft: ApiInputs['proposeSocialPost']['draft'], requestKey: string, insteadOf?: string) =>
      proposal.mutateAsync({ workspaceSlug, draft, requestKey, ...(insteadOf && { insteadOf }) }),
  }
}
export type SocialPostActions = ReturnType<typeof useSocialPostActions>
