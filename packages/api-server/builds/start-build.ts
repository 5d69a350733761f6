import { randomUUID } from 'node:crypto'
import type { Services } from '../context.ts'
import { chooseModel } from '../engine-models.ts'
import { type ConversationRow, nameOf } from '../missions/conversation.ts'
import { addEvent } from '../missions/events.ts'
import { addLink } from '../missions/links.ts'
import type { Engine } from '../records.ts'
import { Refusal } from '../refusal.ts'
import { hindrance } from '../runner/hindrance.ts'
import type { Touch } from '../store/store.ts'
import { speak } from '../turns/speak.ts'

export class BuildNotStarted extends Refusal {
  constructor(
    message: string,
    readonly workspaceId: string,
  ) {
    super('PRECONDITION_FAILED', message)
  }
}

export interface NewBuild {
  workspaceId: string
  accountId: string
  title: string | null
  objective: string
  initiative: ConversationRow | null
  taskId: string | null
  engine?: Engine
  model?: string
  effort?: string | null
  workingDirectory?: string
  mediaIds?: string[]
  /** Refuse where no agent could take the Build up, instead of starting one that fails. */
  mustRun?: boolean
}

export function startBuild({ store, runners }: Services, touch: Touch, build: NewBuild): string {
  const { initiative, workspaceId } = build
  const id = randomUUID()
  const at = store.now().toISOString()
  const chosen = chooseModel(
    build.engine ?? (build.model ? undefined : initiative?.engine),
    build.model ?? (build.engine ? undefined : initiative?.model),
  )
  const why = build.mustRun && hindrance(runners.deviceOf(build.accountId), 'agent', chosen.engine)
  if (why) throw new BuildNotStarted(why, workspaceId)
  const folder =
    build.workingDirectory || initiative?.build_working_directory || initiative?.working_directory || null
  store.insert('conversations', {
    id,
    workspace_id: workspaceId,
    kind: 'build',
    title: build.title,
    objective: build.objective,
    stage: 'Executing',
    ...chosen,
    effort: build.effort ?? null,
    working_directory: folder,
    initiative_id: initiative?.id,
    task_id: build.taskId,
    created_at: at,
    updated_at: at,
  })
  if (initiative) {
    const title = nameOf(build)
    addLink(store, initiative, { kind: 'build', ref: id, title })
    addEvent(store, initiative, {
      type: 'build',
      title: `Build started: ${title}`,
      resourceType: 'build',
      resourceId: id,
    })
  }
  speak(store, touch, id, { userId: build.accountId, content: build.objective, mediaIds: build.mediaIds })
  return id
}
