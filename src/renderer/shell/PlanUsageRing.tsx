import type { PlanUsage } from '@quorvane/api-server'
import { classes } from '../components/classes.ts'
import { PopoverPanel } from '../components/PopoverPanel.tsx'
import type { Tone } from '../lib/tone.ts'
import styles from './PlanUsageRing.module.css'
import { resets, ringFor, toneFor, windowName } from './plan-usage.ts'

const RADIUS = 7
const LENGTH = 2 * Math.PI * RADIUS

function Ring({ percent, tone }: { percent: number | null; tone: Tone }) {
  const used = (Math.min(Math.max(percent ?? 0, 0), 100) / 100) * LENGTH
  return (
    <svg width="16" height="16" viewBox="0 0 16 16" fill="none" strokeWidth="2" aria-hidden="true">
      <circle cx="8" cy="8" r={RADIUS} className={styles.track} />
      {used > 0 && (
        <circle
          cx="8"
          cy="8"
          r={RADIUS}
          className={styles[tone]}
          stroke="currentColor"
          strokeDasharray={`${used} ${LENGTH}`}
          transform="rotate(-90 8 8)"
        />
      )}
    </svg>
  )
}

/** How full the fullest window of the founder's own plans is. */
export function PlanUsageRing({ usage, collapsed = false }: { usage: PlanUsage; collapsed?: boolean }) {
  const { percent, tone } = ringFor(usage)
  return (
    <PopoverPanel
      label="Plan usage"
      side="top"
      align="start"
      className={styles.popover}
      trigger={
        <button
          type="button"
          className={styles.trigger}
          data-collapsed={collapsed || undefined}
          data-tooltip={collapsed ? 'Usage' : undefined}
          aria-label={percent === null ? 'Plan usage' : `Plan usage, ${percent}% used`}
        >
          <Ring percent={percent} tone={tone} />
          {!collapsed && 'Usage'}
        </button>
      }
    >
      <Plan name="Claude plan" usage={usage.claude} />
      <Plan name="Codex plan" usage={usage.codex} />
    </PopoverPanel>
  )
}

function Plan({ name, usage }: { name: string; usage: PlanUsage['claude'] }) {
  return (
    <section className={styles.plan}>
      <h2>{name}</h2>
      {usage ? (
        usage.windows.map(window => <Row key={window.label} window={window} />)
      ) : (
        <p className={styles.dim}>No reading yet</p>
      )}
    </section>
  )
}

function Row({ window }: { window: NonNullable<PlanUsage['claude']>['windows'][number] }) {
  const tone = toneFor(window.usedPercent)
  return (
    <div className={styles.row}>
      <span>{windowName(window.label)}</span>
      <span className={styles.reset}>{resets(window.resetsAt)}</span>
      <span className={classes(styles.percent, styles[tone])}>{window.usedPercent}%</span>
      <span className={classes(styles.bar, styles[tone])}>
        <span style={{ width: `${Math.min(window.usedPercent, 100)}%` }} />
      </span>
    </div>
  )
}
