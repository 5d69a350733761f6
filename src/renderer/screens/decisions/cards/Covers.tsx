import { type FocusEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import type { QueueItem } from '../../../data/decision-queue.model.ts'
import styles from '../actions.module.css'
import { ExactRecord } from './ExactRecord.tsx'

export interface CoversProps {
  item: QueueItem
  /** Where it can be read in its own place. */
  link?: { to: string; label: string } | null
  /** That place shows everything; here an outline is enough. */
  outline?: boolean
  /** The very words that a yes puts into force: they stand there whole, however long they are. */
  words?: ReactNode
  children?: ReactNode
}

/** What an approval covers: a few lines about it at first, and all of it down to the exact record on a press. */
export function Covers({ item, link, outline = false, words, children }: CoversProps) {
  const region = useRef<HTMLDivElement>(null)
  const [isCut, setCut] = useState(false)
  const [whole, setWhole] = useState(false)

  useLayoutEffect(() => {
    const element = region.current
    if (!element || whole) return
    const measure = () => setCut(element.scrollHeight > element.clientHeight + 1)
    measure()
    const sizes = new ResizeObserver(measure)
    for (const one of [element, ...element.children]) sizes.observe(one)
    return () => sizes.disconnect()
  }, [whole])

  /** What the keyboard reaches must be seen. */
  function onFocus({ target, currentTarget }: FocusEvent) {
    if (target.getBoundingClientRect().bottom > currentTarget.getBoundingClientRect().bottom) setWhole(true)
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears where the focus goes in what it holds */}
      <div
        ref={region}
        className={styles.covers}
        data-outline={outline || undefined}
        data-cut={(isCut && !whole) || undefined}
        data-whole={whole || undefined}
        onFocus={onFocus}
      >
        {children}
      </div>
      {words && <div className={styles.inForce}>{words}</div>}
      {whole && !outline && (
        <div>
          {item.action.type !== 'unknown' && <ExactRecord value={item.payload} />}
          <code className={styles.hash}>{item.actionHash}</code>
        </div>
      )}
      <p className={styles.more}>
        {(isCut || whole || !outline) && (
          <Button variant="quiet" size="small" aria-expanded={whole} onClick={() => setWhole(!whole)}>
            {whole ? 'Show less' : 'Show all'}
          </Button>
        )}
        {link && (
          <Link to={link.to} className={styles.review}>
            {link.label}
          </Link>
        )}
      </p>
    </>
  )
}
