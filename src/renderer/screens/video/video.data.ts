import type { VideoDocument } from '@quorvane/operating-contracts'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { loadState } from '../../data/load-state.ts'
import { useRefresh } from '../../data/refresh.ts'
import { useRequest } from '../../data/request.ts'
import { type ApiInputs, useTRPC } from '../../lib/api.ts'
import { sendBytes } from '../../lib/media-files.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

export function useVideoProjects() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listVideoProjects.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken),
  )
  return { projects: read.data ?? [], ...loadState(read) }
}

export function useVideoProject(projectId: string) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getVideoProject.queryOptions(workspaceSlug ? { workspaceSlug, projectId } : skipToken, {
      retry: false,
    }),
  )
  return { project: read.data, ...loadState(read) }
}

export function useCreateVideoProject() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { mutateAsync, isPending, error } = useMutation(
    trpc.createVideoProject.mutationOptions({
      onSuccess: () =>
        refresh(trpc.listVideoProjects.pathFilter(), trpc.listSurfaceCounts.queryFilter({ workspaceSlug })),
    }),
  )
  const create = useRequest(mutateAsync)
  return {
    create: (input: Omit<ApiInputs['createVideoProject'], 'workspaceSlug'>) =>
      create({ workspaceSlug, ...input }),
    isPending,
    error,
  }
}

export function useSaveVideoProject(projectId: string) {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { mutateAsync } = useMutation(
    trpc.saveVideoProject.mutationOptions({
      // A refused one most likely has a newer version to show.
      onSettled: () => refresh(trpc.listVideoProjects.pathFilter(), trpc.getVideoProject.pathFilter()),
    }),
  )
  return async (document: VideoDocument) =>
    (await mutateAsync({ workspaceSlug, projectId, expectedRevision: document.revision, document })).document
}

const ACCEPTED = [
  'video/mp4',
  'video/webm',
  'audio/mpeg',
  'audio/wav',
  'audio/x-wav',
  'audio/mp4',
  'audio/x-m4a',
]
export const ACCEPTED_MEDIA = ACCEPTED.join(',')
const LARGEST = 50 * 1024 ** 2

/** Uploads a clip or a recording into the workspace's media. */
export function useImportMedia() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const register = useMutation(trpc.uploadMedia.mutationOptions())
  const registerOnce = useRequest(register.mutateAsync)
  const { mutateAsync, isPending } = useMutation({
    networkMode: 'always',
    async mutationFn(file: File) {
      if (!workspaceSlug) throw new Error('Select a workspace first.')
      if (!ACCEPTED.includes(file.type)) throw new Error('Choose an MP4, WebM, MP3, WAV, or M4A file.')
      if (file.size > LARGEST) throw new Error('Choose a file no larger than 50 MB.')
      const { key, mimeType } = await sendBytes(file, workspaceSlug, {
        failed: 'Upload failed. Check the file size and your connection.',
      })
      if (!/^(video|audio)\//.test(mimeType))
        throw new Error('The uploaded file is not a video or audio recording.')
      const title = file.name.slice(0, 160)
      return registerOnce({ workspaceSlug, title, storageKey: key, mimeType })
    },
    onSuccess: () => refresh(trpc.getVideoProject.pathFilter(), trpc.listCreativeLibrary.pathFilter()),
  })
  return { importMedia: mutateAsync, isPending }
}
