import { Button } from '../../../components/Button.tsx'
import { useComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import type { DesignScreen } from '../design-screen.ts'
import { Composer } from './Composer.tsx'
import { ConversationPanel } from './ConversationPanel.tsx'
import styles from './conversation.module.css'
import type { DesignTalk } from './design-talk.ts'
import { Messages } from './Messages.tsx'

interface Props {
  screen: DesignScreen
  talk: DesignTalk
  hidden: boolean
}

/** The conversation with the designer about the open project. */
export const DesignConversation = ({ screen, talk, hidden }: Props) => (
  <ConversationPanel
    hidden={hidden}
    action={screen.project && <NewChat projectId={screen.project.id} startAnew={talk.startAnew} />}
  >
    <Messages
      key={screen.project?.id}
      projectId={screen.project?.id ?? ''}
      talk={talk}
      generation={screen.generation}
      pages={screen.pages}
    />
    <div className={styles.composer}>
      <Composer screen={screen} talk={talk} />
    </div>
  </ConversationPanel>
)

function NewChat({ projectId, startAnew }: { projectId: string; startAnew: DesignTalk['startAnew'] }) {
  const draft = useComposerDraft('design', projectId)
  const start = async () => {
    const before = draft.capture()
    await startAnew(projectId)
    before.clearIfUnchanged()
  }
  return (
    <Button
      variant="quiet"
      size="small"
      data-tooltip="Clear this conversation; source and checkpoints stay"
      // Refused, everything is as it was.
      onClick={() => void start().catch(() => {})}
    >
      New chat
    </Button>
  )
}
