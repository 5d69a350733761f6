import { Target } from 'lucide-react'
import { Popover } from 'radix-ui'
import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { classes } from '../../components/classes.ts'
import floating from '../../components/floating.module.css'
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
    <Popover.Root open={open} onOpenChange={next => setOpenFor(next ? missionId : null)}>
      <Popover.Trigger asChild>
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
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          align="end"
          sideOffset={6}
          collisionPadding={16}
          aria-label="Conversation goals"
          className={classes(floating.popover, styles.popover)}
        >
          <ConversationGoalsPanel goals={goals} onClose={() => setOpenFor(null)} />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}
