import type { CreativeGeneration, CreativeLibrary, MediaRecord } from '@quorvane/api-server'
import {
  type CreativePolicy,
  type MediaGenerationRequest,
  REFERENCE_TYPES,
  referenceFault,
  WRONG_REFERENCE,
} from '@quorvane/operating-contracts'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { mediaSrc, sendBytes } from '../lib/media-files.ts'
import { downloadVideoFile } from '../lib/save-file.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { askAgain } from './ask-again.ts'
import { savedName } from './creative.model.ts'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'

const UNREADABLE = 'The asset library could not be loaded. Check your connection and retry.'
const NOT_SENT = 'The reference could not be uploaded. Check your connection and retry.'
const NOTHING: CreativeLibrary = { connected: false, models: [], assets: [], generations: [] }

/** The workspace's images, videos and recordings, and the paid videos that were asked for. */
export function useCreativeLibrary() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listCreativeLibrary.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken),
  )
  return {
    ...(read.data ?? NOTHING),
    /** Known to be missing, not just unread. */
    needsFal: read.data?.connected === false,
    loading: read.isPending,
    error: read.isError ? UNREADABLE : null,
    retry: () => read.refetch(),
  }
}
export type CreativeLibraryState = ReturnType<typeof useCreativeLibrary>

/** Each caller has its own flags: one card at work doesn't block the others. */
export function useCreativeActions() {
  const trpc = useTRPC()
  const cache = useQueryClient()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const own = () => {
    if (!workspaceSlug) throw new Error('Select a workspace first.')
    return { workspaceSlug }
  }
  // Awaited: whoever opens what was just made finds it in the library.
  const libraryAgain = () => cache.invalidateQueries(trpc.listCreativeLibrary.pathFilter())
  const proposal = useMutation(trpc.proposeMediaGeneration.mutationOptions({ onSuccess: libraryAgain }))
  const proposeOnce = useRequest(proposal.mutateAsync)
  const link = useMutation(trpc.linkCreativeAsset.mutationOptions({ ...askAgain, onSuccess: libraryAgain }))
  const registration = useMutation(trpc.registerCreativeReference.mutationOptions())
  const registerOnce = useRequest(registration.mutateAsync)
  const look = useMutation(
    trpc.refreshMediaGeneration.mutationOptions({
      async onSettled() {
        refresh(trpc.getVideoProject.pathFilter())
        await libraryAgain()
      },
    }),
  )
  const decision = useMutation(
    trpc.decideAction.mutationOptions({
      onSettled: () =>
        refresh(
          trpc.listCreativeLibrary.pathFilter(),
          trpc.getVideoProject.pathFilter(),
          trpc.listDecisionQueue.pathFilter(),
          trpc.getMission.pathFilter(),
        ),
    }),
  )
  const sending = useMutation({
    networkMode: 'always',
    async mutationFn(files: readonly File[]) {
      const place = own()
      const fault = referenceFault(files)
      if (fault) throw new Error(fault)
      const ids: string[] = []
      for (const file of files) {
        const { key: storageKey, mimeType } = await sendBytes(file, place.workspaceSlug, { failed: NOT_SENT })
        if (!REFERENCE_TYPES.includes(mimeType)) throw new Error(WRONG_REFERENCE)
        const title = (file.name || 'Reference material').slice(0, 160)
        ids.push((await registerOnce({ ...place, title, storageKey, mimeType })).id)
      }
      return ids
    },
    onSettled: libraryAgain,
  })
  return {
    busy: [proposal, link, look, decision, sending].some(({ isPending }) => isPending),
    uploading: sending.isPending,
    quote: async ({ prompt, ...rest }: MediaGenerationRequest) => {
      // No price follows from the words, and the address of a read has no room for many.
      const request = { ...rest, prompt: prompt.trim().slice(0, 100) }
      return cache.fetchQuery(trpc.quoteMediaGeneration.queryOptions({ ...own(), request }, { staleTime: 0 }))
    },
    propose: async (request: MediaGenerationRequest, insteadOf?: string) =>
      proposeOnce({ ...own(), request, ...(insteadOf && { insteadOf }) }),
    decide: async ({ id, actionHash }: CreativeGeneration, decided: 'approve' | 'reject') =>
      void (await decision.mutateAsync({ actionId: id, decision: decided, expectedActionHash: actionHash })),
    refresh: async (actionId: string) => look.mutateAsync({ ...own(), actionId }),
    link: async (mediaId: string, missionId: string) => link.mutateAsync({ ...own(), mediaId, missionId }),
    upload: async (files: readonly File[]) => sending.mutateAsync(files),
  }
}

/** Saves a file of the library on the founder's device. */
export async function downloadAsset(asset: MediaRecord) {
  const answer = await fetch(mediaSrc(asset.id), { credentials: 'include' })
  if (!answer.ok) throw new Error(`The file was answered with ${answer.status}.`)
  downloadVideoFile(await answer.blob(), savedName(asset))
}

/** What may be spent on generated videos, and how it is approved. */
export function useCreativePolicy() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getCreativePolicy.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken),
  )
  return { policy: read.data ?? null, ...loadState(read) }
}

export function useCreativePolicyActions() {
  const trpc = useTRPC()
  const cache = useQueryClient()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const saving = useMutation(
    trpc.setCreativePolicy.mutationOptions({
      async onSuccess() {
        await cache.invalidateQueries(trpc.getCreativePolicy.pathFilter())
        await cache.invalidateQueries(trpc.getCreativeRun.pathFilter())
      },
      // Perhaps a newer one is there, or only the answer got lost.
      onError: () => refresh(trpc.getCreativePolicy.pathFilter()),
    }),
  )
  return {
    busy: saving.isPending,
    save({
      version,
      revision,
      mode,
      paused,
      defaultTaskLimitCents,
      dailyLimitCents,
      maxAttempts,
    }: CreativePolicy) {
      const policy = { version, revision, mode, paused, defaultTaskLimitCents, dailyLimitCents, maxAttempts }
      return saving.mutateAsync({ workspaceSlug, expectedRevision: revision, policy })
    },
  }
}
