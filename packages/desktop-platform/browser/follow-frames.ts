import type { DevToolsPipe, DevToolsSession } from './devtools.ts'

/** Frames of other sites come with sessions of their own; each waits until it was prepared. */
export async function followFrames(
  pipe: DevToolsPipe,
  session: DevToolsSession,
  prepare: (frame: DevToolsSession) => void,
): Promise<void> {
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const target = pipe.session(sessionId)
    if (targetInfo.type === 'iframe') {
      prepare(target)
      followFrames(pipe, target, prepare).catch(() => {})
    }
    target.tell('Runtime.runIfWaitingForDebugger')
  })
  await session.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
  })
}
