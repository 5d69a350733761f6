// A paid video as the founder fills it in. Nothing here is paid for: a proposal waits for its own yes.
import type { CreativeGeneration } from '@quorvane/api-server'
import {
  generationFault,
  type MediaGenerationQuote,
  type MediaGenerationRequest,
} from '@quorvane/operating-contracts'
import { TRPCClientError } from '@trpc/client'
import { useEffect, useMemo, useRef, useState } from 'react'
import { type CreativeLibraryState, useCreativeActions } from '../../data/creative.data.ts'
import { NEW_GENERATION } from '../../data/creative.model.ts'
import { type DraftKind, useDraft } from '../../data/drafts/draft.ts'
import { useScope } from '../../lib/scope.ts'

/** What the server says about a request stands as it is; anything else gets the screen's own sentence. */
export const referenceError = (cause: unknown, fallback: string) =>
  cause instanceof TRPCClientError && cause.data?.code === 'BAD_REQUEST' ? cause.message : fallback

export function variantOf({ request, mediaId }: CreativeGeneration): MediaGenerationRequest {
  const title = `${request.title.slice(0, 150)} ${mediaId ? 'variant' : 'revision'}`
  return { ...request, title, ...(mediaId && { parentMediaId: mediaId }) }
}

/** A stored text leaves out what was taken away, which must not come back from the request that the form began with. */
const REMOVABLE = { campaignLabel: undefined, missionId: undefined, referenceVideoMediaIds: undefined }

const drafts: DraftKind<MediaGenerationRequest> = {
  area: 'window',
  read(text) {
    try {
      const stored = JSON.parse(text)
      return typeof stored.prompt === 'string' && Array.isArray(stored.referenceMediaIds)
        ? { ...REMOVABLE, ...stored }
        : null
    } catch {
      return null
    }
  },
  write: JSON.stringify,
}

interface Opened {
  library: Pick<CreativeLibraryState, 'models'>
  variant?: CreativeGeneration | undefined
  initialRequest?: Partial<MediaGenerationRequest> | undefined
  /** Under which an unsent request is kept; none keeps it only while the form is open. */
  draftStorageKey?: string | null | undefined
  onProposed(id: string): void
}

export function useGenerationRequest({
  library,
  variant,
  initialRequest,
  draftStorageKey = null,
  onProposed,
}: Opened) {
  const actions = useCreativeActions()
  const isHere = useScope()
  const [start] = useState<MediaGenerationRequest>(() =>
    variant ? variantOf(variant) : { ...NEW_GENERATION, ...initialRequest },
  )
  const draft = useDraft(drafts, draftStorageKey)
  // Where it belongs is said by the scene that is open, not by what was typed before.
  const { studioProjectId, studioSceneId } = start
  const request = useMemo<MediaGenerationRequest>(
    () => ({ ...start, ...draft.value, studioProjectId, studioSceneId }),
    [start, draft.value, studioProjectId, studioSceneId],
  )
  const [quote, setQuote] = useState<MediaGenerationQuote | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [preparing, setPreparing] = useState<'quote' | 'proposal' | null>(null)
  const latest = useRef<MediaGenerationRequest | null>(null)
  useEffect(() => {
    latest.current = request
    return () => {
      latest.current = null
    }
  }, [request])

  function change(fields: Partial<MediaGenerationRequest>) {
    draft.write({ ...request, ...fields })
    setQuote(null)
    setError(null)
  }

  /** An answer about a request that changed meanwhile, or to a form that is gone, says nothing any more. */
  async function prepare(what: 'quote' | 'proposal') {
    const model = library.models.find(({ id }) => id === request.model)
    const fault = generationFault(request, model)
    if (fault) return setError(fault)
    setError(null)
    setPreparing(what)
    try {
      if (what === 'quote') {
        const answer = await actions.quote(request)
        if (latest.current === request) setQuote(answer)
      } else {
        const stillHere = isHere()
        const sent = draft.capture()
        const { id } = await actions.propose(request, variant?.id)
        // Also when the form has closed meanwhile.
        sent.clearIfUnchanged()
        if (stillHere()) onProposed(id)
      }
    } catch (cause) {
      setError(
        referenceError(
          cause,
          what === 'quote'
            ? 'The estimate could not be loaded. Check your connection and retry.'
            : 'The review could not be created. Check your fal connection and references, then retry.',
        ),
      )
    } finally {
      setPreparing(null)
    }
  }
  return {
    request,
    change,
    quote,
    error:
      error ??
      (draft.isKept
        ? null
        : 'This request draft could not be kept on this device. Finish the review before leaving.'),
    setError,
    preparing,
    busy: actions.busy || preparing !== null,
    uploading: actions.uploading,
    upload: actions.upload,
    estimate: () => void prepare('quote'),
    propose: () => void prepare('proposal'),
  }
}
export type GenerationRequestState = ReturnType<typeof useGenerationRequest>
