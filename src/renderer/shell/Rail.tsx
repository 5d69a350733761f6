import type { PlanUsage } from '@quorvane/api-server'
import { Compass, PanelLeftClose, PanelLeftOpen, Settings } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { Link } from 'react-router'
import { useArrowGroup } from '../components/arrow-group.ts'
import { IconButton } from '../components/Button.tsx'
import { counted } from '../lib/counted.ts'
import type { Destination, RailEntry } from './navigation.ts'
import { PlanUsageRing } from './PlanUsageRing.tsx'
import styles from './Rail.module.css'

export interface RailProps {
  entries: RailEntry[]
  /** Route of the entry that the screen belongs to. */
  current: string | null
  /** Setup is unfinished: only its own link works. */
  locked: boolean
  onSetup: boolean
  onSettings: boolean
  collapsed: boolean
  onToggle(): void
  missionsInMotion: number
  usage: PlanUsage
}

/**
 * Zoomed in, not all entries have room: then their list scrolls, or all of the rail. Where nothing has the focus,
 * `scrollIntoView` would make Tab begin at the entry.
 */
function showWhole(entry: Element, rail: Element) {
  for (const pane of [entry.parentElement!, rail]) {
    const [{ top, bottom }, place] = [entry.getBoundingClientRect(), pane.getBoundingClientRect()]
    pane.scrollTop += Math.min(top - place.top, 0) + Math.max(bottom - place.bottom, 0)
  }
}

export function Rail(props: RailProps) {
  const { entries, current, locked, onSetup, onSettings, collapsed, onToggle, missionsInMotion, usage } =
    props
  const narrow = locked || collapsed
  const group = useArrowGroup<HTMLDivElement>('arrows')
  const rail = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each screen
  useLayoutEffect(() => {
    const entry = rail.current?.querySelector('[aria-current]')
    if (entry) showWhole(entry, rail.current!)
  }, [current, onSettings])
  return (
    <nav
      ref={rail}
      aria-label="Screens"
      className={styles.rail}
      data-narrow={narrow || undefined}
      data-tooltips={narrow ? 'beside' : undefined}
    >
      {/* The focus stays on the chosen link, of which nothing more is read. */}
      <p role="status" className="only-read-aloud">
        {onSettings ? 'Settings' : entries.find(entry => entry.kind === 'btn' && entry.to === current)?.label}
      </p>
      <div className={styles.entries} {...group}>
        {locked && (
          <RailLink
            entry={{ kind: 'btn', to: '/setup', label: 'Setup', icon: Compass }}
            narrow
            current={onSetup}
          />
        )}
        {entries.map(entry =>
          entry.kind === 'label' ? (
            !narrow && (
              <h2 key={entry.label} className={styles.heading}>
                {entry.label}
              </h2>
            )
          ) : locked ? (
            <Inert key={entry.to} label={entry.label} icon={entry.icon} />
          ) : (
            <RailLink key={entry.to} entry={entry} narrow={narrow} current={entry.to === current} grouped />
          ),
        )}
      </div>
      <div className={styles.foot}>
        {!narrow && missionsInMotion > 0 && (
          <p className={styles.motion}>{counted(missionsInMotion, 'Initiative')} in motion</p>
        )}
        <PlanUsageRing usage={usage} collapsed={narrow} />
        {locked ? (
          <>
            <Inert label="Settings" icon={Settings} />
            <Inert label="Expand sidebar" icon={PanelLeftOpen} />
          </>
        ) : (
          <div className={styles.last}>
            <RailLink
              entry={{ kind: 'btn', to: '/settings', label: 'Settings', icon: Settings }}
              narrow={narrow}
              current={onSettings}
            />
            <IconButton
              label={collapsed ? 'Expand sidebar' : 'Collapse sidebar'}
              className={styles.toggle}
              onClick={onToggle}
            >
              {collapsed ? <PanelLeftOpen aria-hidden="true" /> : <PanelLeftClose aria-hidden="true" />}
            </IconButton>
          </div>
        )}
      </div>
    </nav>
  )
}

function RailLink({
  entry: { to, label, icon: Icon },
  narrow,
  current,
  grouped = false,
}: {
  entry: Destination
  narrow: boolean
  current: boolean
  /** One of those that share a stop for Tab. */
  grouped?: boolean
}) {
  return (
    <Link
      to={to}
      className={styles.entry}
      {...(grouped && { tabIndex: -1, 'data-stop': '' })}
      aria-current={current ? 'page' : undefined}
      aria-label={narrow ? label : undefined}
      data-tooltip={narrow ? label : undefined}
    >
      <Icon size={16} strokeWidth={1.75} aria-hidden="true" />
      {!narrow && label}
    </Link>
  )
}

function Inert({ label, icon: Icon }: Pick<Destination, 'label' | 'icon'>) {
  return (
    <button type="button" disabled aria-label={label} data-tooltip={label} className={styles.entry}>
      <Icon size={16} strokeWidth={1.75} aria-hidden="true" />
    </button>
  )
}
