import { useRef } from 'react'
import { useSearchParams } from 'react-router'
import { ListDetail } from '../../components/layout/ListDetail.tsx'
import { CaseQueue } from './CaseQueue.tsx'
import { CaseWorkspace } from './CaseWorkspace.tsx'
import styles from './queue.module.css'
import { useCasePanelWidth } from './rail-place.ts'

export function OperationsInbox({ workspaceId }: { workspaceId: string | null }) {
  const panes = useRef<HTMLDivElement>(null)
  const [railPercent, resizeRail] = useCasePanelWidth(workspaceId)
  const [query, setQuery] = useSearchParams()
  const of = query.get('caseWorkspace')
  // After a switch of workspace the address still names a case of the other one.
  const openId = of && of !== workspaceId ? null : query.get('case') || null

  const open = (id: string) =>
    setQuery(
      now => {
        now.set('case', id)
        if (workspaceId) now.set('caseWorkspace', workspaceId)
        return now
      },
      // Going back leads to the queue, however many cases were read.
      { replace: openId !== null },
    )
  const close = () =>
    setQuery(
      now => {
        now.delete('case')
        now.delete('caseWorkspace')
        return now
      },
      { replace: true },
    )
  return (
    <div ref={panes} className={styles.inbox}>
      <ListDetail
        listLabel="Case queue"
        list={<CaseQueue workspaceId={workspaceId} openId={openId} onOpen={open} />}
        detail={
          openId && (
            <CaseWorkspace
              key={openId}
              caseId={openId}
              containerRef={panes}
              railPercent={railPercent}
              onRailResize={resizeRail}
              onClose={close}
            />
          )
        }
        nothing={
          <section aria-label="Case conversation" className={styles.nothing}>
            Select a case to read the conversation.
          </section>
        }
        row={openId ? `[data-case-link=${JSON.stringify(openId)}]` : undefined}
        backLabel="Back to cases"
        hasSide
        onClose={close}
      />
    </div>
  )
}
