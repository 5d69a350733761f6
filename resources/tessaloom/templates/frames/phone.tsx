// The shell of every screen of a phone product. It alone reserves the room that the studio's status bar and home
// indicator take.
import { ChevronLeft, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import './phone.css'

/**
 * The icon is the component itself, not an element, so that Tabs can set its size and stroke.
 */
export interface Tab {
  label: string
  icon: LucideIcon
}

/**
 * Optional parts are tested for truth, so an empty back text gives no button and an absent foot no
 * footer. The actions default to an empty list, which keeps their container in the bar even when
 * it has no buttons.
 */
export function Phone(props: {
  title: string
  detail?: ReactNode
  /** Where "back" leads; a root screen has none. */
  back?: string
  /**
   * The label is both the React key and the button's only accessible name, so it must be unique
   * within a screen.
   */
  actions?: { label: string; icon: LucideIcon }[]
  /** The main action, or the tabs of the product. */
  foot?: ReactNode
  children: ReactNode
}) {
  const { title, detail, back, actions = [], foot, children } = props
  return (
    <div className="phone">
      <header className="phone-bar">
        {back && (
          <button type="button" className="back">
            <ChevronLeft size={22} strokeWidth={1.75} aria-hidden />
            {back}
          </button>
        )}
        <div className="actions">
          {actions.map(({ label, icon: Icon }) => (
            <button type="button" key={label} aria-label={label}>
              <Icon size={22} strokeWidth={1.75} />
            </button>
          ))}
        </div>
      </header>
      <div className="phone-title">
        <h1 className="text-heading">{title}</h1>
        {detail && <p className="text-rowsub">{detail}</p>}
      </div>
      <main className="phone-content">{children}</main>
      {foot && <footer className="phone-foot">{foot}</footer>}
    </div>
  )
}

/**
 * The hint stands above the button and takes no room when it is absent.
 */
export function PrimaryAction(props: { label: string; hint?: string; disabled?: boolean }) {
  return (
    <div className="action">
      {props.hint && <p className="hint text-rowsub">{props.hint}</p>}
      <button type="button" className="primary" disabled={props.disabled}>
        {props.label}
      </button>
    </div>
  )
}

/**
 * The current tab is found by comparing labels exactly. A text that matches none leaves every tab
 * unmarked, and two equal labels would clash as keys.
 */
export function Tabs({ tabs, current }: { tabs: Tab[]; current: string }) {
  return (
    <nav className="phone-tabs">
      {tabs.map(({ label, icon: Icon }) => (
        <a key={label} href="#" aria-current={label === current ? 'page' : undefined}>
          <Icon size={22} strokeWidth={1.75} aria-hidden />
          <span className="text-label">{label}</span>
        </a>
      ))}
    </nav>
  )
}
