import type { StudioSnapshot } from '@shared/studio/generation.ts'
import { isRecord } from '@shared/studio/record.ts'
import { queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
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

async function readSnapshot(workspaceSlug: string): Promise<StudioSnapshot> {
  try {
    const snapshot = requireStudioSnapshot(await bridge().snapshot(workspaceSlug))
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

const snapshotOf = (workspaceSlug: string | undefined) =>
  queryOptions({
    queryKey: ['studio', 'snapshot', workspaceSlug],
    queryFn: () => readSnapshot(workspaceSlug!),
    enabled: workspaceSlug !== undefined,
    // The studio is on this machine, and each visit starts from what it says now.
    networkMode: 'always',
    retry: false,
    gcTime: 0,
    throwOnError: true,
  })

/** The active workspace's studio; what is shown stays until a newer answer arrives. */
export function useSnapshot() {
  const client = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const { data, dataUpdatedAt } = useQuery(snapshotOf(workspaceSlug))
  const refresh = useCallback(
    () => readAfterChange(client, snapshotOf(workspaceSlug).queryKey),
    [client, workspaceSlug],
  )
  return { snapshot: data ?? null, readAt: dataUpdatedAt, refresh }
}
