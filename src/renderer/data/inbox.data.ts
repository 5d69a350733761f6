import type { InboxItem, InboxReplyOutcome, InboxThreadView } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { useFailure } from './drafts/late-failure.ts'
import { loadState } from './load-state.ts'
import { useRequest } from './request.ts'

const NO_ITEMS: InboxItem[] = []

/** Asks the networks themselves, so it is read only where it is shown; otherwise it is what was last known. */
export function useInbox(enabled = true) {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const read = useQuery(
    useTRPC().listInbox.queryOptions(
      { workspaceSlug },
      { enabled: enabled && workspaceSlug !== '', retry: false },
    ),
  )
  return {
    items: read.data?.items ?? NO_ITEMS,
    accounts: read.data?.accounts ?? [],
    errors: read.data?.errors ?? [],
    waiting: read.data?.waiting ?? 0,
    connected: read.data?.connected,
    ...loadState(read),
    // Where nobody asks, nobody waits.
    loading: enabled && read.isPending,
  }
}

export type InboxThreadRef = ApiInputs['getInboxThread']['thread']

export function useInboxThread(thread: InboxThreadRef | null) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getInboxThread.queryOptions(workspaceSlug && thread ? { workspaceSlug, thread } : skipToken, {
      retry: false,
    }),
  )
  return { view: read.data, ...loadState(read) }
}

type Words = Omit<ApiInputs['sendInboxReply']['input'], 'threadId'>

/** What the founder does with one thread. `busy` until the thread was read again. */
export function useInboxActions(threadId: string) {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const [failure, setFailure] = useFailure(`thread ${threadId}`)
  const saving = useMutation(trpc.saveInboxDraft.mutationOptions())
  const act = useMutation({
    mutationFn: (work: () => Promise<unknown>) => work(),
    onMutate() {
      setFailure(null)
      if (saving.isError) saving.reset()
    },
    onError: cause => setFailure(apiErrorMessage(cause)),
    onSettled: () =>
      Promise.all(
        [trpc.getInboxThread.pathFilter(), trpc.listInbox.pathFilter()].map(reads =>
          queryClient.invalidateQueries(reads),
        ),
      ),
  })
  const save = useRequest(saving.mutateAsync)
  const reply = useRequest(useMutation(trpc.sendInboxReply.mutationOptions()).mutateAsync)
  const replyPrivately = useRequest(useMutation(trpc.sendInboxPrivateReply.mutationOptions()).mutateAsync)
  const discarding = useMutation(trpc.discardInboxReply.mutationOptions())
  const hiding = useMutation(trpc.hideInboxComment.mutationOptions())
  const sorting = useMutation(trpc.setInboxThreadState.mutationOptions())
  const attaching = useMutation(trpc.attachInboxLead.mutationOptions())
  const reporting = useMutation(trpc.makeInboxCase.mutationOptions())
  const given = <Given extends object>(input?: Given) => ({
    workspaceSlug,
    input: { threadId, ...(input as Given) },
  })

  /** Whether the words were taken: only then they may leave their field. */
  async function speak(send: () => Promise<InboxReplyOutcome>): Promise<boolean> {
    let isTaken = false
    await act
      .mutateAsync(async () => {
        const { status, reason } = await send()
        if (status === 'refused') setFailure(reason)
        else isTaken = true
      })
      .catch(() => {})
    return isTaken
  }

  return {
    busy: act.isPending,
    error: failure ?? (saving.error && apiErrorMessage(saving.error)),
    async saveDraft({ text, target, expectedRevision }: Words): Promise<boolean> {
      try {
        const { draftRevision } = await save(given({ text, target, expectedRevision }))
        const draft = text ? { text, target } : null
        // The thread itself didn't change, so its network needn't be asked again.
        queryClient.setQueriesData<InboxThreadView>(
          trpc.getInboxThread.pathFilter(),
          view =>
            view &&
            (view.thread.id === threadId
              ? { ...view, thread: { ...view.thread, draft, draftRevision } }
              : view),
        )
        return true
      } catch {
        return false
      }
    },
    send: (words: Words) => speak(() => reply(given(words))),
    privateReply: (commentId: string, text: string) =>
      speak(() => replyPrivately(given({ commentId, text }))),
    discard: () => act.mutate(() => discarding.mutateAsync(given())),
    hide: (commentId: string) => act.mutate(() => hiding.mutateAsync(given({ commentId }))),
    setState: (state: 'open' | 'done') => act.mutate(() => sorting.mutateAsync(given({ state }))),
    /** Of who wrote this comment, where one is named. */
    makeCase: (who: { commentId?: string }) => act.mutate(() => reporting.mutateAsync(given(who))),
    /** Without a lead, one is made of whoever wrote, or wrote this comment. */
    attachLead: (who: { leadId?: string; commentId?: string }) =>
      act.mutate(() => attaching.mutateAsync(given(who))),
  }
}
export type InboxActions = ReturnType<typeof useInboxActions>
