import type { WorkItem } from '@quorvane/api-server'
import { ChevronRight } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { IconButton } from '../../components/Button.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { type WorkStatus, workBlockers, workLabel } from '../../data/work-items.model.ts'
import { isPlain } from '../../lib/keys.ts'
import { useVisitState } from '../../lib/visit-state.ts'
import styles from './Product.module.css'
import { BlockedBy, KindMark, PriorityMark, titleOf } from './WorkMarks.tsx'
import { WorkStatusIcon } from './WorkStatusIcon.tsx'
import { isFinished, type WorkTree } from './work-view.ts'

export interface WorkViewProps {
  tree: WorkTree
  /** The whole read: work may wait for what isn't shown. */
  all: readonly WorkItem[]
  statuses: readonly WorkStatus[]
}

/** By status; what belongs to an item folds out beneath it. */
export function WorkList({ tree, all, statuses }: WorkViewProps) {
  const [unfolded, setUnfolded] = useVisitState<readonly string[]>('unfolded work', [])
  const toggle = (id: string) =>
    setUnfolded(ids => (ids.includes(id) ? ids.filter(each => each !== id) : [...ids, id]))

  const rows = (items: readonly WorkItem[], depth: number): React.ReactNode[] =>
    items.flatMap(item => {
      const children = tree.childrenOf(item.id)
      const open = unfolded.includes(item.id)
      const { status, capability } = item.document
      return [
        <ListRow
          key={item.id}
          to={`/product/${encodeURIComponent(item.id)}`}
          title={titleOf(item)}
          quiet={isFinished(item)}
          lead={<WorkStatusIcon status={status} />}
          before={
            <span className={styles.fold} style={{ marginInlineStart: depth * 24 }}>
              {children.length > 0 && (
                <IconButton
                  label={open ? 'Hide subtasks' : 'Show subtasks'}
                  aria-expanded={open}
                  tabIndex={-1}
                  onClick={() => toggle(item.id)}
                >
                  <ChevronRight aria-hidden="true" />
                </IconButton>
              )}
            </span>
          }
          detail={
            <span className={styles.marks}>
              <KindMark item={item} />
              <BlockedBy titles={workBlockers(item, all)} />
            </span>
          }
          cells={[tree.progress(item.id), <PriorityMark key="priority" item={item} />, workLabel(capability)]}
        />,
        ...(open ? rows(children, depth + 1) : []),
      ]
    })

  if (!tree.roots.some(({ document }) => statuses.includes(document.status)))
    return <Empty title="No work matches these filters." />
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its rows
    <div className={styles.groups} onKeyDown={foldByKey}>
      {statuses.map(status => {
        const items = tree.roots.filter(({ document }) => document.status === status)
        return (
          items.length > 0 && (
            <Section
              key={status}
              label={
                <span className={styles.groupHead}>
                  <WorkStatusIcon status={status} named={false} />
                  {workLabel(status)} <span>{items.length}</span>
                </span>
              }
            >
              <List columns="32px 44px 72px">{rows(items, 0)}</List>
            </Section>
          )
        )
      })}
    </div>
  )
}

/** The right arrow unfolds the row that has the focus, the left one folds it. */
function foldByKey(event: KeyboardEvent) {
  const wanted = { ArrowRight: 'false', ArrowLeft: 'true' }[event.key]
  if (!wanted || !isPlain(event)) return
  const row = (event.target as Element).closest('li')
  const fold = row?.querySelector<HTMLButtonElement>(`button[aria-expanded=${wanted}]`)
  if (!fold) return
  event.preventDefault()
  fold.click()
}
