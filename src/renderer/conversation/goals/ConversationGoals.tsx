import { Target } from 'lucide-react'
import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { PopoverPanel } from '../../components/PopoverPanel.tsx'
import { ConversationGoalsPanel } from './ConversationGoalsPanel.tsx'
import { useConversationGoals } from './conversation-goals.ts'
import styles from './goals.module.css'

/** The goals of a conversation behind one button of its header. An edit stays open while the popover is closed. */
export function ConversationGoals({ missionId }: { missionId: string }) {
  const goals = useConversationGoals(missionId)
  const [openFor, setOpenFor] = useState<string | null>(null)
  const open = openFor === missionId
  const { items, done, active } = goals
  return (
    <PopoverPanel
      label="Conversation goals"
      gap={6}
      className={styles.popover}
      open={open}
      onOpenChange={next => setOpenFor(next ? missionId : null)}
      trigger={
        <Button
          variant="quiet"
          size="small"
          aria-label="Conversation goals"
          aria-description={items.length > 0 ? `${done} of ${items.length} done` : undefined}
          data-tooltip={active ? `Now: ${active.document.title}` : undefined}
        >
          <Target aria-hidden="true" />
          Goals{items.length > 0 && ` ${done}/${items.length}`}
        </Button>
      }
    >
      <ConversationGoalsPanel goals={goals} onClose={() => setOpenFor(null)} />
    </PopoverPanel>
  )
}
