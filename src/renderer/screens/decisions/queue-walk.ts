import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { QueueItem } from '../../data/decision-queue.model.ts'
import type { useDecisionQueue } from '../../data/decisions.data.ts'
import { useKeys } from '../../lib/keys.ts'
import { type ActionRowProps, APPROVE, isReviewed } from './ActionRow.tsx'
import { useRefusedReturn } from './refused-return.ts'

/**
 * Takes the founder through waiting actions by keyboard, wherever they are listed. `leads` puts the first one at hand
 * for the keys at once.
 */
export function useQueueWalk(
  queue: ReturnType<typeof useDecisionQueue>,
  actions: readonly QueueItem[],
  leads = false,
) {
  const panel = useRef<HTMLElement>(null)
  const [focusedId, setFocusedId] = useState<string | null>(null)
  const [rejecting, setRejecting] = useState<string | null>(null)
  const at = actions.findIndex(({ id }) => id === focusedId)
  const focused = actions[at] ?? (leads ? actions[0] : undefined)

  const rowOf = (id: string) => panel.current?.querySelector<HTMLElement>(`#action-${CSS.escape(id)}`)

  /** With the keyboard's place, so that Enter can't press a button of the row before. */
  function focus(item: QueueItem | undefined) {
    setFocusedId(item?.id ?? null)
    const row = item && rowOf(item.id)
    row?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  }
  function move(step: number) {
    if (!actions.length) return false
    const to = focused ? actions.indexOf(focused) + step : 0
    focus(actions[Math.min(Math.max(to, 0), actions.length - 1)])
  }
  /** Whoever works through the queue goes on with its neighbour. */
  function leave(id: string) {
    setRejecting(null)
    if (id !== focused?.id) return
    const index = actions.indexOf(focused)
    focus(actions[index + 1] ?? actions[index - 1])
    waitHere()
  }
  const waitHere = useRefusedReturn(queue.refused, ({ actionId, decision }) => {
    focus(actions.find(({ id }) => id === actionId))
    if (decision === 'reject') setRejecting(actionId)
  })
  const decisions: ActionRowProps['decisions'] = {
    deciding: queue.deciding,
    refused: queue.refused,
    approve(id, hash) {
      queue.approve(id, hash)
      leave(id)
    },
    reject(id, reason) {
      queue.reject(id, reason)
      leave(id)
    },
    later(id) {
      queue.later(id)
      leave(id)
    },
  }
  // The buttons rest while the last decision travels. Whoever is faster finds theirs as soon as it can be pressed.
  const goesTo = useRef<HTMLButtonElement>(null)
  function goToApprove() {
    if (!goesTo.current || goesTo.current.disabled) return
    goesTo.current.focus()
    goesTo.current = null
  }
  const onDecided = useEffectEvent(() => {
    if (goesTo.current?.closest('article') === document.activeElement) goToApprove()
  })
  useEffect(() => {
    if (!queue.deciding) onDecided()
  }, [queue.deciding])
  useKeys({
    j: () => move(1),
    k: () => move(-1),
    a() {
      if (!focused || focused.blockedBy || isReviewed(focused)) return false
      goesTo.current = rowOf(focused.id)?.querySelector<HTMLButtonElement>(`[${APPROVE}]`) ?? null
      goToApprove()
    },
    r() {
      if (!focused || isReviewed(focused)) return false
      setRejecting(focused.id)
    },
    l() {
      // What is put off doesn't come back in this window, so it takes a row that the founder went to.
      if (at < 0) return false
      decisions.later(actions[at]!.id)
    },
  })
  const rowProps = (item: QueueItem): ActionRowProps => ({
    item,
    focused: item.id === focused?.id,
    rejecting: rejecting === item.id,
    setRejecting: open => setRejecting(open ? item.id : null),
    decisions,
  })
  return { panel, rowProps }
}
