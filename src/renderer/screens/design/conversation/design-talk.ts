// The founder's turns with the design author: what is sent, what stops it, and what may be tried again.
import { studioModelEfforts } from '@quorvane/operating-contracts'
import { STUDIO_DEFAULT_MODEL } from '@shared/studio/default-model.ts'
import { studioFailureMessage } from '@shared/studio/failure-message.ts'
import { failureReasons } from '@shared/studio/failure-reasons.ts'
import type { StudioAttachment } from '@shared/studio/generation.ts'
import type { WorkspaceDraft } from '@shared/studio/project.ts'
import type { StudioSelection } from '@shared/studio/selection.ts'
import { useLayoutEffect, useRef, useState } from 'react'
import type { ComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import type { DesignScreen } from '../design-screen.ts'
import { saveSettings } from '../open-project.ts'
import { listedPage } from '../page-choice.ts'
import { safeMessage } from '../studio/bridge.ts'
import { useCompanyDesignDocument } from '../studio/company-design.ts'
import { useShown } from '../studio/shown.ts'
import { useMessages } from './messages.data.ts'
import { givenAnswers } from './question-answers.ts'
import { useStagedFiles } from './staged-files.ts'
import type { StudioAnswersDraft } from './studio-answers.ts'

/** One that wasn't accepted yet. From then on the conversation knows what was sent, and what was sent last. */
interface Attempt {
  projectId: string
  text: string
  attachments: StudioAttachment[]
  selections: StudioSelection[]
  /** Clears the composer. */
  onAccepted(): void
}

export const studioTurnEffort = (modelId: string, effort: string | null) =>
  studioModelEfforts(modelId).find(level => level === effort)

export function useDesignTalk(screen: DesignScreen) {
  const { project, generation, snapshot } = screen
  const projectId = project?.id ?? null
  const company = useCompanyDesignDocument()
  const { messages, isLoading, reread, startAnew } = useMessages(projectId, [
    snapshot,
    generation.workspacePhase,
    generation.note,
  ])
  const files = useStagedFiles(projectId, screen.isLocked)
  const author = useAuthor(screen)
  const [lastAttempt, setLastAttempt] = useState<Attempt | null>(null)

  // What is open when an answer arrives, not when its question was asked.
  const now = useRef(screen)
  useLayoutEffect(() => {
    now.current = screen
  })
  const submission = useRef(0)
  const shown = useShown()

  async function runTurn(
    text: string,
    attachments: StudioAttachment[],
    onAccepted: () => void = () => {},
    selections: StudioSelection[] = [],
    /** The message that is tried again, where this screen doesn't know any more what was sent with it. */
    again?: string,
  ) {
    if (!projectId || screen.isLocked() || (!text && attachments.length === 0)) return
    const running = generation.running()
    if (running && running.projectId !== projectId) {
      const name = snapshot.projects.find(({ id }) => id === running.projectId)?.name ?? 'another project'
      const refusal = `The designer is still at work on ${name}. Wait for that turn, or stop it there.`
      files.setError(refusal)
      void running.settled.catch(() => {}).then(() => files.dropError(refusal))
      return
    }
    const number = ++submission.current
    const before = now.current
    const isDropped = () => submission.current !== number || !shown.current
    let steers: boolean
    let context: Awaited<ReturnType<typeof readCompany>>
    screen.setPreparing(true)
    try {
      steers = await now.current.generation.makeRoom()
      if (isDropped()) return
      context = await readCompany()
      if (isDropped() || !isSamePlace(before, now.current)) return
    } catch (error) {
      if (!isDropped() && now.current.workspaceSlug === screen.workspaceSlug)
        files.setError(`Could not prepare design turn: ${safeMessage(error)}`)
      return
    } finally {
      if (!isDropped()) screen.setPreparing(false)
    }

    files.setError(null)
    setLastAttempt(again ? null : { projectId, text, attachments, selections, onAccepted })
    const pageId = now.current.selectedPage?.id
    const reasoningEffort = studioTurnEffort(author.model, author.effort)
    const result = await now.current.generation.run(
      {
        projectId,
        instruction: text,
        model: author.model,
        ...(pageId && { pageId }),
        ...(before.activeScreenId && { activeScreenId: before.activeScreenId }),
        ...context,
        ...(attachments.length > 0 && { attachments }),
        ...(selections.length > 0 && { selections }),
        ...(reasoningEffort && { reasoningEffort }),
        ...(again && { again }),
        ...(steers && { steers }),
      },
      () => {
        setLastAttempt(null)
        onAccepted()
      },
    )
    if (!shown.current) return
    await screen.refresh()
    // A turn that ended while the founder steers it leaves them on the page that they speak of.
    if (result.ok && result.pageId && !screen.isLocked()) now.current.selectPage(result.pageId, projectId)
    await reread(projectId)
  }

  /**
   * Sends what the composer holds, after what was answered in the open form, which these words close. Whatever is added
   * before the turn is accepted stays for the next.
   */
  function send(draft: ComposerDraft, answers: StudioAnswersDraft) {
    const sent = draft.capture()
    const form = questions && answers.capture()
    const given = questions && form ? givenAnswers(questions, form.answers) : ''
    const { attachments } = files
    const { selections } = screen
    const accepted = () => {
      sent.clearIfUnchanged()
      form?.clear()
      files.drop(attachments)
      if (now.current.project?.id !== projectId) return
      now.current.setSelections(now.current.selections.filter(pick => !selections.includes(pick)))
      now.current.setSelecting(false)
    }
    void runTurn(
      [given, sent.text.trim()].filter(Boolean).join('\n\n'),
      [...(form?.attachments ?? []), ...attachments],
      accepted,
      selections,
    )
  }

  async function readCompany() {
    const [design, context] = await Promise.all([company.read(), company.readContext()])
    return { ...(design && { companyDesignContext: design }), ...(context && { companyContext: context }) }
  }

  async function stop() {
    submission.current++
    screen.setPreparing(false)
    try {
      await generation.cancel()
    } catch (error) {
      files.setError(safeMessage(error))
    }
  }

  const isIdle = !generation.busy && !screen.locked
  const own = lastAttempt?.projectId === projectId ? lastAttempt : null
  const draft = project?.draft?.status === 'recoverable' ? project.draft : null
  const error = own || !lastAttempt ? generation.error : null
  // An unfinished draft may be older than what was said last, which failed only if there is an error.
  const failed = messages.findLast(
    ({ role, content }) => role === 'user' && (error || !draft || content === draft.instruction),
  )
  const retryText = own?.text ?? failed?.content ?? draft?.instruction

  function retry() {
    const text = retryText ?? ''
    if (own) return runTurn(text, own.attachments, own.onAccepted, own.selections)
    return runTurn(text, [], undefined, [], failed?.id)
  }
  // A design that an initiative asked for meanwhile answers nothing.
  const asking = messages.findLast(({ fromInitiative, questions, role }) =>
    role === 'user' ? !fromInitiative : questions,
  )
  const questions = generation.busy ? undefined : asking?.questions
  const [hiddenQuestions, hideQuestions] = useState<string | null>(null)

  return {
    messages,
    startAnew,
    files,
    author,
    runTurn,
    send,
    stop,
    /** How the last turn failed, and the way to try again. */
    failure:
      isIdle && !isLoading && (error || draft)
        ? {
            message: studioFailureMessage(error ?? draft?.lastErrorStage ?? 'generation', draft !== null),
            reasons: reasonsOf(error, draft, screen.pages),
            disabled: !snapshot.ready || !retryText,
            onRetry: () => void retry(),
          }
        : null,
    /** What the author asked last, while it waits for an answer. */
    questions:
      asking && questions && projectId
        ? {
            id: asking.id,
            form: questions,
            draftId: `${projectId}:${asking.id}`,
            hidden: hiddenQuestions === asking.id,
            show: () => hideQuestions(null),
            hide: () => hideQuestions(asking.id),
          }
        : null,
  }
}

export type DesignTalk = ReturnType<typeof useDesignTalk>
export type TurnFailure = NonNullable<DesignTalk['failure']>

/** Of a failure that the conversation has no message about. */
function reasonsOf(
  error: string | null,
  draft: WorkspaceDraft | null,
  pages: DesignScreen['pages'],
): string[] {
  if (error)
    return error.startsWith('cancelled:') ? [] : failureReasons(error.replace(/^[\w-]+: /, ''), pages)
  return draft?.lastErrorStage === 'process_interrupted' ? ['Quorvane was closed during this turn.'] : []
}

/** Also where the project's first page has come meanwhile, or a blank one has received its screens. */
const isSamePlace = (before: DesignScreen, now: DesignScreen) =>
  before.workspaceSlug === now.workspaceSlug &&
  before.project?.id === now.project?.id &&
  (!before.selectedPage || listedPage(now.pages, before.selectedPage.id)?.id === now.selectedPage?.id)

/** Who designs, and how hard they think; remembered in the studio. */
function useAuthor({ snapshot }: DesignScreen) {
  const { settings, models } = snapshot
  const [choice, setChoice] = useState(() => ({
    model: models.some(({ id }) => id === settings.model) ? settings.model : snapshot.model,
    effort: settings.effort ?? null,
  }))
  return {
    model: choice.model || snapshot.model || STUDIO_DEFAULT_MODEL,
    effort: choice.effort,
    setModel(model: string) {
      setChoice({ ...choice, model })
      saveSettings({ model })
    },
    setEffort(effort: string | null) {
      setChoice({ ...choice, effort })
      saveSettings({ effort })
    },
  }
}
