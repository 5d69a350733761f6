import type { StudioSnapshot } from '@shared/studio/generation.ts'
import { isRecord } from '@shared/studio/record.ts'
import { queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useState } from 'react'
import { useWorkspace } from '../../../lib/workspace.tsx'
import { bridge, safeMessage } from './bridge.ts'
import { readAfterChange } from './read-after-change.ts'

const isTheme = (theme: unknown) =>
  isRecord(theme) &&
  (typeof theme.revision === 'string'
    ? isRecord(theme.source)
    : (theme.revision ?? null) === null && (theme.source ?? null) === null) &&
  Array.isArray(theme.fontFaces) &&
  Array.isArray(theme.codebases) &&
  isRecord(theme.run)

/** The main process may be of another build than the window. */
export function requireStudioSnapshot(value: unknown): StudioSnapshot {
  if (!isRecord(value))
    throw new Error(
      'Studio snapshot is unavailable. Fully quit and restart Quorvane to reload the desktop process.',
    )
  if (!isTheme(value.theme) || !Array.isArray(value.projects) || !isRecord(value.pages))
    throw new Error(
      'Studio snapshot is outdated. Fully quit and restart Quorvane to load the current main process.',
    )
  return value as unknown as StudioSnapshot
}

async function readSnapshot(workspaceSlug: string, projectId: string | null): Promise<StudioSnapshot> {
  try {
    const snapshot = requireStudioSnapshot(await bridge().snapshot(workspaceSlug, projectId))
    return {
      ...snapshot,
      models: snapshot.models ?? [],
      media: snapshot.media ?? [],
      settings: snapshot.settings ?? {},
    }
  } catch (error) {
    throw new Error(safeMessage(error), { cause: error })
  }
}

const snapshotsOf = (workspaceSlug: string | undefined) => ['studio', 'snapshot', workspaceSlug]

const snapshotOf = (workspaceSlug: string | undefined, projectId: string | null) =>
  queryOptions({
    queryKey: [...snapshotsOf(workspaceSlug), projectId],
    queryFn: () => readSnapshot(workspaceSlug!, projectId),
    // The studio is on this machine, and each visit starts from what it says now.
    networkMode: 'always',
    retry: false,
    gcTime: 0,
  })

/**
 * The active workspace's studio, with the pages of the chosen project or, before there is a choice, of the one that was
 * open last. What is shown stays until a newer answer arrives.
 */
export function useSnapshot(first: string | null = null) {
  const client = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const [chosen, setChosen] = useState(first)
  const { data } = useQuery({
    ...snapshotOf(workspaceSlug, chosen),
    enabled: workspaceSlug !== undefined,
    placeholderData: (before, query) => (query?.queryKey[2] === workspaceSlug ? before : undefined),
    throwOnError: true,
  })
  const refresh = useCallback(
    () => readAfterChange(client, snapshotsOf(workspaceSlug)),
    [client, workspaceSlug],
  )
  /** Resolves once the project is open. */
  const choose = useCallback(
    async (projectId: string) => {
      setChosen(projectId)
      // A failure is raised by the screen.
      await client.fetchQuery(snapshotOf(workspaceSlug, projectId)).catch(() => {})
    },
    [client, workspaceSlug],
  )
  return { snapshot: data ?? null, refresh, chosen, choose }
}

export type Studio = ReturnType<typeof useSnapshot> & { snapshot: StudioSnapshot }
