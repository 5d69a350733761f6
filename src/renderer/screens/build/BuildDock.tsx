import { AttachButton } from '../../conversation/attachments/AttachButton.tsx'
import { AttachmentStrip } from '../../conversation/attachments/AttachmentStrip.tsx'
import { ConversationComposer } from '../../conversation/composer/ConversationComposer.tsx'
import { DeviceOffer } from '../../conversation/composer/DeviceOffer.tsx'
import { EffortPicker } from '../../conversation/pickers/EffortPicker.tsx'
import { PromptsTold } from '../../conversation/prompts/PromptsTold.tsx'
import { RunPrompts } from '../../conversation/prompts/RunPrompts.tsx'
import type { BuildDetail } from '../../data/builds.model.ts'
import { isUnderWay } from '../../data/conversation.model.ts'
import styles from './Build.module.css'
import { BuildDecisions } from './BuildDecisions.tsx'
import { placeholderOf } from './build.model.ts'
import type { BuildRoomState } from './build-room.ts'

/** Everything that the Build waits for, and the composer. */
export function BuildDock({ room, session }: { room: BuildRoomState; session: BuildDetail }) {
  const { attachments, completing } = room
  const sending = room.sending || completing
  return (
    <div className={styles.foot}>
      <PromptsTold key={session.id} count={session.pendingPrompts.length} atWork={isUnderWay(session)} />
      <div className={styles.waiting}>
        <BuildDecisions session={session} />
        <RunPrompts prompts={session.pendingPrompts} />
      </div>
      {room.note && (
        <p role="status" className={styles.note}>
          {room.note}
        </p>
      )}
      {room.error && (
        <p role="alert" className={styles.error}>
          {room.error}
        </p>
      )}
      <DeviceOffer room={room} />
      <AttachmentStrip
        shots={attachments.shots}
        errors={attachments.errors}
        onRemove={attachments.removeShot}
      />
      <ConversationComposer
        room={room}
        record={session}
        leads
        placeholder={placeholderOf(session)}
        sending={sending}
      >
        <EffortPicker
          levels={room.levels}
          effort={session.engineOptions.effort}
          onChange={room.chooseEffort}
          disabled={sending}
        />
        <AttachButton allowDocuments onFiles={attachments.addShots} disabled={completing} />
      </ConversationComposer>
    </div>
  )
}
