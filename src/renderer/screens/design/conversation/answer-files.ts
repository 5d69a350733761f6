import type { StudioAttachment } from '@shared/studio/generation.ts'
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'

export interface AnswerFile {
  questionId: string
  file: StudioAttachment
}

const NONE: AnswerFile[] = []

/**
 * The files of unsent answers. They are held in memory beside the form, which goes away while its answer is being
 * sent, another project is open or another screen shows.
 */
export function useAnswerFiles(draftId: string) {
  const client = useQueryClient()
  const { data: files = NONE } = useQuery<AnswerFile[]>({
    queryKey: ['studio', 'answer-files', draftId],
    queryFn: skipToken,
    structuralSharing: false,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 60 * 60_000,
  })
  const change = useCallback(
    (next: (now: AnswerFile[]) => AnswerFile[]) => {
      client.setQueryData<AnswerFile[]>(['studio', 'answer-files', draftId], (now = NONE) => next(now))
    },
    [client, draftId],
  )
  return [files, change] as const
}
