import { useEffect, useRef, useState } from 'react'
import { ownDrafts, useOwnDraft } from '../../data/drafts/own-drafts.ts'
import { useNativeRuntimes } from '../../data/runtimes.data.ts'
import { engineRuntimeLine, mustInstall } from '../../data/runtimes.model.ts'
import { sessionDefaults } from '../../data/session-models.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import { useScreenshotUpload } from '../attachments/upload.ts'
import { FILES_ALONE, useAttachments } from '../attachments/use-attachments.ts'
import { useComposerDraft } from '../drafts/composer-draft.ts'
import type { SessionSelection } from '../pickers/session-selection.ts'
import { START_KINDS, type StartKind } from './start-kinds.ts'

export interface SessionStartInput extends SessionSelection {
  objective: string
  mediaIds?: string[]
  workingDirectory?: string
  withoutAgent?: true
}

export interface SessionStart {
  kind: StartKind
  /** The workspace's folders; the first is the default. */
  workingDirectories?: readonly string[]
  onPickDirectory?: () => Promise<string | null>
  /** The caller is creating the conversation. */
  starting: boolean
  initialObjective?: string
  draftId?: string
  /** What it will be called, where the caller asks for that: another one ends the last refusal. */
  name?: string
  /** The text is the caller's, and so are its files: nothing of it is a draft. */
  readOnlyObjective?: boolean
  /** Makes sense before any agent works on it, so a missing agent tool keeps nobody from starting. */
  startsAlone?: boolean
  /** Creates the conversation, and opens it only while `isCurrent()` holds. Rejects with the sentence to show. */
  onStart(input: SessionStartInput, isCurrent: () => boolean): Promise<unknown>
}

const NO_FOLDERS: readonly string[] = []

/** Where what waits is to be worked on: in another folder it would change another product. Kept where its words are. */
const folders = ownDrafts<string>('qv:start-folder', 'local')

/** Everything a new conversation is started with, and the start itself: one at a time. */
export function useSessionStart({
  kind,
  workingDirectories = NO_FOLDERS,
  onPickDirectory,
  starting,
  initialObjective = '',
  draftId = 'new',
  name,
  readOnlyObjective = false,
  startsAlone = false,
  onStart,
}: SessionStart) {
  const asks = START_KINDS[kind]
  const draft = useComposerDraft(`new-${kind}`, readOnlyObjective ? null : draftId, initialObjective)
  const attachments = useAttachments({ allowDocuments: asks.documents, place: `new-${kind} ${draftId}` })
  const upload = useScreenshotUpload()
  const [chosen, setSelection] = useState<SessionSelection | null>(null)
  const chosenFolder = useOwnDraft(folders, `${kind} ${draftId}`)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const runtimes = useNativeRuntimes()
  const selection = chosen ?? sessionDefaults(runtimes.data?.default?.engine ?? 'claude')
  const runtime = engineRuntimeLine(runtimes.data, selection.engine, runtimes.loading, runtimes.error)

  const isHere = useScope()
  const underWay = useRef<object | null>(null)
  const shown = useRef(false)
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the form now starts something else
  useEffect(() => {
    underWay.current = null
    setBusy(false)
    setError(null)
  }, [kind, draftId])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the refusal may have been about the name
  useEffect(() => setError(null), [name])

  const folder = (chosenFolder.value ?? workingDirectories[0] ?? '').trim()
  const objective = readOnlyObjective ? initialObjective : draft.value
  const text = objective.trim()
  const hasWords = text !== '' || (asks.filesAlone && attachments.shots.length > 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever comes back to an empty form begins anew
  useEffect(() => {
    if (!hasWords && chosenFolder.value !== null) chosenFolder.clear()
  }, [chosenFolder])
  const atWork = starting || busy
  const lacksFolder = asks.folder === 'required' && folder === ''
  const isComplete = !atWork && hasWords && !lacksFolder
  const canStart = isComplete && runtime.ready
  const canStartAlone = startsAlone && isComplete && runtime.retry

  async function start(withoutAgent = false) {
    if (!(withoutAgent ? canStartAlone : canStart) || underWay.current) return
    const token = {}
    underWay.current = token
    const isLatest = () => underWay.current === token
    const isShown = () => shown.current && isLatest()
    const stillHere = isHere()
    const snapshot = draft.capture()
    const { shots, files } = attachments
    setBusy(true)
    setError(null)
    try {
      const mediaIds = files.length > 0 ? await upload(files) : []
      if (!isShown()) return
      const input: SessionStartInput = {
        ...selection,
        objective: text || FILES_ALONE,
        ...(mediaIds.length > 0 && { mediaIds }),
        ...(asks.folder !== 'none' && folder && { workingDirectory: folder }),
        ...(withoutAgent && { withoutAgent }),
      }
      // The form is still shown while the screen that the founder asked for loads.
      await onStart(input, () => isShown() && stillHere())
      // The new conversation may be open by now, and this form gone.
      if (!isLatest()) return
      attachments.clearSubmitted(shots)
      snapshot.clearIfUnchanged()
    } catch (cause) {
      if (isShown()) setError(failureMessage(cause, 'Could not start. Try again.'))
    } finally {
      if (isLatest()) {
        underWay.current = null
        setBusy(false)
      }
    }
  }

  async function browse() {
    try {
      const path = await onPickDirectory?.()
      if (path) chosenFolder.write(path)
    } catch (cause) {
      setError(failureMessage(cause, 'Could not choose a folder.'))
    }
  }

  return {
    objective,
    setObjective: draft.setValue,
    attachments,
    selection,
    setSelection,
    folder,
    setFolder: (path: string) => chosenFolder.write(path),
    browse: onPickDirectory && browse,
    runtime,
    mustInstall: mustInstall(runtimes.data, selection.engine),
    recheckRuntime: () => runtimes.refetch(),
    error,
    atWork,
    /** All that keeps a written start from its beginning. */
    needsFolder: hasWords && lacksFolder,
    canStart,
    canStartAlone,
    start,
  }
}
