import { ArrowLeft } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { Button } from '../Button.tsx'
import styles from './ListDetail.module.css'

export interface ListDetailProps {
  /** Head, filters and list; the part that scrolls carries `data-scrolls`. */
  list: ReactNode
  listLabel: string
  /** What stands open, or null. */
  detail: ReactNode
  /**
   * What the free place says, as "Select a case to read the conversation.", or what it shows already where there is
   * room beside the list.
   */
  nothing: ReactNode
  backLabel: string
  /** The detail has a column beside it: it takes the list's place sooner. */
  hasSide?: boolean
  /** Selects the row of what stands open; else the focus returns to the row that had it last. */
  row?: string | undefined
  onClose(): void
}

/**
 * A list that keeps its place, and the chosen thing beside it. Where there is no room for both, the detail covers
 * the list. Escape closes the detail and gives the focus back to its row.
 */
export function ListDetail({
  list,
  listLabel,
  detail,
  nothing,
  backLabel,
  hasSide,
  row,
  onClose,
}: ListDetailProps) {
  const pane = useRef<HTMLElement>(null)
  const chosen = useRef<HTMLDivElement>(null)
  const isOpen = Boolean(detail)
  const wasOpen = useRef(isOpen)
  const openRow = useRef(row)
  useLayoutEffect(() => {
    const find = (what: string) => pane.current?.querySelector<HTMLElement>(what)
    // A list that has nothing left takes the focus itself.
    if (wasOpen.current && !isOpen)
      (find(openRow.current ?? 'li [data-stop][tabindex="0"]') ?? find('[data-scrolls]'))?.focus({
        preventScroll: true,
      })
    wasOpen.current = isOpen
    openRow.current = row
    // The list that it covers can't hold the focus any more.
    const { activeElement } = document
    if (
      isOpen &&
      pane.current?.contains(activeElement) &&
      getComputedStyle(pane.current).visibility === 'hidden'
    )
      chosen.current?.focus({ preventScroll: true })
  }, [isOpen, row])

  // A button that was switched off under the focus leaves it to the page, from where no key would reach the panes.
  const lost = useEffectEvent((press: globalThis.KeyboardEvent) => {
    if (press.key !== 'Escape' || press.defaultPrevented || press.isComposing) return
    if (press.target !== document.body || document.querySelector('[role=dialog]')) return
    press.preventDefault()
    onClose()
  })
  useEffect(() => {
    if (!isOpen) return
    const listener = (press: globalThis.KeyboardEvent) => lost(press)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [isOpen])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !isOpen || event.defaultPrevented || event.nativeEvent.isComposing) return
    event.preventDefault()
    event.stopPropagation()
    onClose()
  }
  return (
    <div className={styles.area}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of what it holds */}
      <div
        className={styles.panes}
        data-open={isOpen || undefined}
        data-side={hasSide || undefined}
        onKeyDown={onKeyDown}
      >
        <section ref={pane} aria-label={listLabel} className={styles.list}>
          {list}
        </section>
        <div ref={chosen} tabIndex={-1} className={styles.detail}>
          {isOpen ? (
            <>
              <div className={styles.back}>
                <Button variant="quiet" size="small" onClick={onClose}>
                  <ArrowLeft aria-hidden="true" />
                  {backLabel}
                </Button>
              </div>
              {detail}
            </>
          ) : typeof nothing === 'string' ? (
            <p className={styles.nothing}>{nothing}</p>
          ) : (
            nothing
          )}
        </div>
      </div>
    </div>
  )
}
