// One turn of the design author: the founder's own command-line tool works in the project's tree, with the studio's
// tools at hand, and its event stream becomes progress and a result.
import { mkdir, realpath } from 'node:fs/promises'
import path from 'node:path'
import { isRecord } from '@shared/studio/record.ts'
import { lockWorkspaceContext, restoreContextWritable } from '../../workspace/tree/context-lock.ts'
import { changedPathsBetween, sameSnapshot, snapshotWorkspace } from '../../workspace/tree/snapshot.ts'
import { buildCommand } from '../command/build-command.ts'
import { fansOut } from '../command/fans-out.ts'
import type { CreatorInput, CreatorResult, NativeCreatorDeps } from '../creator.ts'
import { requireNativeModel } from '../models.ts'
import { authorPrompt } from '../prompt/author-prompt.ts'
import { createAuthorTools } from '../tools/author-tools.ts'
import { turnTiming } from '../turn-timing.ts'
import { type AgentProcess, startAgentProcess } from './agent-process.ts'
import { readClaudeEvent } from './claude-events.ts'
import { readCodexEvent } from './codex-events.ts'
import { materializeDocuments, placeContext } from './context-files.ts'
import { nativeError } from './failure-text.ts'
import { newReading, type ReadingContext } from './reading.ts'
import { sessionMemory } from './session.ts'
import { openTrace } from './trace.ts'
import { failureOf, isOutdated } from './verdict.ts'

const OWN_FILES = '.quorvane/native-author'

export async function runNativeCreator(input: CreatorInput, deps: NativeCreatorDeps): Promise<CreatorResult> {
  const { engine, cliModel } = requireNativeModel(input.modelId)
  const { runtime, task, onEvent } = deps
  const root = await realpath(input.workspaceRoot)
  const sessionFolder = deps.sessionDirectory ?? path.join(root, OWN_FILES)
  const traceFolder = deps.traceDirectory ?? sessionFolder
  for (const folder of [sessionFolder, traceFolder]) await mkdir(folder, { recursive: true, mode: 0o700 })

  const startedAt = new Date()
  const durationMs = () => Date.now() - startedAt.getTime()
  const session = sessionMemory(sessionFolder, input.modelId)
  const resumed = session.read()
  const trace = openTrace(traceFolder, startedAt)
  let reading = newReading()

  let isCancelled = input.signal?.aborted ?? false
  let agent: AgentProcess | undefined
  const cancel = () => {
    isCancelled = true
    void agent?.terminate()
  }
  input.signal?.addEventListener('abort', cancel, { once: true })
  const assertNotCancelled = () => {
    if (isCancelled) throw new Error('Native Studio author was cancelled before launch')
  }
  const cleanUps: (() => unknown)[] = []

  try {
    assertNotCancelled()
    await trace.write('started', {
      modelId: input.modelId,
      resumed: resumed !== undefined,
      instruction: input.instruction,
    })
    onEvent({ type: 'status', note: `Starting native ${engine} Studio author` })
    const provided = await runtime.providerEnvironment(engine)
    const { cli } = await runtime.assertNativeRuntimeReady(engine, {
      ...runtime.safeEnvironment(),
      ...provided,
    })
    assertNotCancelled()

    restoreContextWritable(root)
    cleanUps.push(() => materializeDocuments(root))
    placeContext(root, input.documents, deps)
    const before = snapshotWorkspace(root, 'editable')
    const contextBefore = contextSnapshot(root)
    cleanUps.push(lockWorkspaceContext(root))

    const { tools, reviewOf, questions } = createAuthorTools(input, deps, root, before)
    const server = await runtime.createNativePlannerMcpServer(tools)
    cleanUps.push(() => server.close())
    trace.hide(server.token)
    const provider = await runtime.withholdKey(provided)
    cleanUps.push(() => provider.close())
    const sandbox =
      engine === 'codex' ? await runtime.codexSandbox(cli, runtime.safeEnvironment(), root) : undefined
    const runSession = async (sessionId: string | undefined) => {
      const command = buildCommand({
        modelId: input.modelId,
        reasoningEffort: input.reasoningEffort,
        workspaceRoot: root,
        sessionId,
        prompt: task?.prompt ?? authorPrompt(input, { isNewSession: !sessionId }),
        guidance: task?.guidance,
        attended: input.attended === true,
        fanOut: !task && fansOut(input),
        server,
        tools,
        sandbox,
        runtime,
      })
      assertNotCancelled()

      reading = newReading()
      agent = startAgentProcess(runtime, cli, {
        ...command,
        env: { ...command.env, ...provider.environment },
        cwd: root,
      })
      const context: ReadingContext = { reading, root, trace, session, onEvent }
      for await (const line of agent.lines) await readLine(line, engine === 'codex', context)
      const end = await agent.ended
      if (isCancelled) throw new Error('Native Studio author was cancelled')
      const wanted = { engine, cliModel, resumed: sessionId, hasQuestions: questions() !== undefined }
      return { end, failure: failureOf(reading, end, wanted) }
    }
    const { end, failure } = await runSession(resumed)
    // Tools clear their old sessions, and find none once the folder has moved.
    const isGone = resumed && !reading.sessionId && end.kind === 'ended' && !isOutdated(end)
    const failed = isGone ? (await runSession(undefined)).failure : failure
    if (failed) throw new Error(failed)
    if (!sameSnapshot(contextBefore, contextSnapshot(root)))
      throw new Error('Studio context files are read-only.')

    const after = snapshotWorkspace(root, 'editable')
    const changedPaths = changedPathsBetween(before, after)
    if (reading.hasLostEdits && !changedPaths.length && !questions())
      throw new Error(`Native Studio author could write none of its changes. It said: ${reading.reply}`)
    if (reading.sessionId) await session.save(reading.sessionId)
    const { usage, reply } = reading
    await trace.write('completed', { durationMs: durationMs(), usage, changedPaths, response: reply })
    const warning = costNotice(engine === 'deepseek')
    onEvent({ type: 'warning', message: warning })
    onEvent({ type: 'status', note: 'Native Studio author complete' })
    const nativeReview = reviewOf(after)
    const form = questions()
    return {
      message: reply,
      changedPaths,
      inputTokens: usage.inputTokens + usage.cachedTokens + usage.cacheCreationTokens,
      outputTokens: usage.outputTokens,
      costCents: 0,
      warnings: [warning],
      timing: turnTiming(reading.timing, startedAt.getTime(), Date.now()),
      ...(nativeReview && { nativeReview }),
      ...(form && { questions: form }),
    }
  } catch (error) {
    const message = nativeError(error, 'Native Studio author failed')
    const { usage, reply } = reading
    await trace
      .write('failed', { durationMs: durationMs(), cancelled: isCancelled, usage, message, response: reply })
      .catch(() => {})
    onEvent({ type: 'warning', message })
    throw new Error(message, { cause: error })
  } finally {
    input.signal?.removeEventListener('abort', cancel)
    await agent?.terminate()
    for (const cleanUp of cleanUps.reverse())
      try {
        await cleanUp()
      } catch {
        // The run's outcome stands; the next one tidies up again.
      }
  }
}

/** Its own traces and sessions may lie there, and grow while it runs. */
function contextSnapshot(root: string) {
  const snapshot = snapshotWorkspace(root, 'protected')
  for (const file of snapshot.keys()) if (file.startsWith(`${OWN_FILES}/`)) snapshot.delete(file)
  return snapshot
}

const costNotice = (isBilled: boolean) =>
  isBilled
    ? 'Usage is billed directly to your DeepSeek account.'
    : 'Native subscription usage is not zero compute cost; Quorvane API cost is recorded as $0.'

async function readLine(line: string, isCodex: boolean, context: ReadingContext): Promise<void> {
  let event: unknown
  try {
    event = JSON.parse(line)
  } catch {
    return
  }
  if (!isRecord(event)) return
  const isSystem = event.type === 'system'
  await context.trace.write('native_event', {
    type: typeof event.type === 'string' ? event.type : 'unknown',
    ...(isSystem && { subtype: event.subtype ?? null }),
    ...(isSystem && typeof event.message === 'string' && { message: event.message }),
  })
  await (isCodex ? readCodexEvent(event, context) : readClaudeEvent(event, context))
}
