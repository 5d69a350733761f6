import type { EffortLevel } from '@quorvane/api-server'
import { useEffect, useRef, useState } from 'react'
import { useCommandHost } from '../../conversation/composer/command-host.ts'
import { useMovableSending } from '../../conversation/composer/device-offer.ts'
import { useComposerDraft } from '../../conversation/drafts/composer-draft.ts'
import { useWithPicked } from '../../conversation/prompts/prompt-answer.ts'
import { useBuildActions, useBuildSession } from '../../data/builds.data.ts'
import { hasEnded } from '../../data/builds.model.ts'
import { CONTINUE, lastWords } from './build.model.ts'

/** One Build with everything that its room does to it. It stays while the room moves on to another Build. */
export function useBuildRoom(sessionId: string, toEnd: () => void) {
  const { session, loading, error: readError, retry } = useBuildSession(sessionId)
  const actions = useBuildActions()
  const draft = useComposerDraft('build', sessionId)
  const [note, setNote] = useState<string | null>(null)
  const { forgetCompletion } = actions

  // What is said of one Build doesn't show over the next, nor what is answered later.
  const opened = useRef(sessionId)
  useEffect(() => {
    if (opened.current === sessionId) return
    opened.current = sessionId
    setNote(null)
    forgetCompletion()
  }, [sessionId, forgetCompletion])
  const isOpen = () => opened.current === sessionId
  const { commands, levels, host } = useCommandHost({
    conversationId: sessionId,
    typed: draft.value,
    author: session && { engine: session.engine, model: session.engineOptions.model },
    async setModel(model) {
      await actions.setOptions(sessionId, { model })
      if (isOpen()) setNote(`model → ${model} (applies next turn)`)
    },
    setEffort: effort => actions.setEffort(sessionId, effort),
  })
  const withPicked = useWithPicked(session?.pendingPrompts)
  const room = useMovableSending(actions, {
    draft,
    conversationId: sessionId,
    host,
    deliver: (text, mediaIds) => withPicked(text, words => actions.send(sessionId, words, mediaIds)),
    halt: async () => draft.takeBack(await actions.stop(sessionId)),
    blocked: actions.completing,
    onSending() {
      setNote(null)
      toEnd()
    },
  })

  return {
    ...room,
    session,
    loading,
    readError,
    retry,
    levels,
    note,
    commands,
    chooseEffort: (effort: EffortLevel | null) =>
      room.change(actions.setEffort(sessionId, effort), 'The effort could not be changed.'),
    withdraw: (messageId: string) => room.change(actions.withdraw(sessionId, messageId), 'Remove failed'),
    /** The next turn works there. */
    chooseFolder: (folder: string | Promise<string | null | undefined>) =>
      room.change(
        (async () => {
          const path = await folder
          if (path) await actions.setWorkingFolder(sessionId, path)
        })(),
        'The working folder could not be changed.',
      ),
    pickFolder: actions.pickDirectory,
    withdrawing: actions.withdrawing,
    /** The last thing that the founder said, once more. */
    resendLast: () => room.resend(session ? lastWords(session) : CONTINUE),
    isRunning: session?.runStatus === 'Running',
    completing: actions.completing,
    completionError: actions.completionError,
    toggleCompleted: () => session && actions.setCompleted(sessionId, !hasEnded(session)),
  }
}
export type BuildRoomState = ReturnType<typeof useBuildRoom>
