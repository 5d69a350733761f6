import { type ConversationRow, conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { addLink } from '../conversations/links.ts'
import { openConversation } from '../conversations/open-conversation.ts'
import type { Means } from '../means.ts'
import type { Engine } from '../records.ts'
import { Refusal } from '../refusal.ts'
import { hindrance } from '../runner/hindrance.ts'
import type { Touch } from '../store/store.ts'
import { chooseDesign } from './build-design.ts'
import { mayBegin } from './may-begin.ts'
import { takeTask } from './one-at-a-time.ts'
import { buildById, openRecord } from './own-record.ts'
import { reopenTask } from './settle-task.ts'
import { noteTold } from './told-tasks.ts'

export interface NewBuild {
  workspaceId: string
  accountId: string
  title: string | null
  objective: string
  initiative: ConversationRow | null
  taskId: string | null
  /** The approved design that was named for it. */
  designId?: string
  engine?: Engine
  model?: string
  effort?: string | null
  workingDirectory?: string
  mediaIds?: string[]
  /** Refuse where no agent could take the Build up, instead of starting one that fails. */
  mustRun?: boolean
}

export function startBuild({ store, runners }: Means, touch: Touch, build: NewBuild): string {
  const { initiative } = build
  const { engine, model } = build.engine || build.model || !initiative ? build : initiative
  const why = build.mustRun && hindrance(runners.deviceOf(build.accountId))
  if (why) throw new Refusal('PRECONDITION_FAILED', why)
  const { workspaceId, taskId } = build
  const proposedDesign = taskId ? takeTask(store, touch, workspaceId, taskId) : null
  const folder = build.workingDirectory || initiative?.working_directory || null
  const id = openConversation(store, touch, {
    ...build,
    engine,
    model,
    userId: build.accountId,
    kind: 'build',
    stage: 'Executing',
    workingDirectory: folder,
    initiativeId: initiative?.id,
    prepare(id) {
      openRecord(store, id, workspaceId, taskId)
      const opened = buildById(store, id)
      noteTold(store, opened)
      reopenTask(store, touch, opened)
    },
  })
  if (initiative) {
    // What had ended is carried out again, and Home asks after it where nothing is under way.
    store.run(
      `UPDATE conversations SET stage = 'Executing' WHERE id = ? AND stage = 'Reopened'`,
      initiative.id,
    )
    chooseDesign(store, id, build.designId ?? proposedDesign ?? undefined)
    const title = nameOf(build)
    addLink(store, initiative, { kind: 'build', ref: id, title })
    addEvent(store, initiative, {
      type: 'build',
      title: `${mayBegin(store, conversationById(store, id)) ? 'Build started' : 'Build waits'}: ${title}`,
      resourceType: 'build',
      resourceId: id,
    })
  }
  return id
}
