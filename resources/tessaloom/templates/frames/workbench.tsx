// The shell of a tool that is used all day in a browser: where one is on the left, the title and its one main action
// on the same line.
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import './workbench.css'

export interface Place {
  label: string
  icon: LucideIcon
  /** Only where a number decides whether to go there. */
  count?: number
}

export function Workbench(props: {
  brand: string
  places: Place[]
  current: string
  title?: string
  detail?: ReactNode
  tools?: ReactNode
  children: ReactNode
}) {
  const { brand, places, current, title = current, detail, tools, children } = props
  return (
    <div className="workbench">
      <nav className="workbench-nav">
        <span className="brand text-heading">{brand}</span>
        <ul>
          {places.map(({ label, icon: Icon, count }) => (
            <li key={label}>
              <a href="#" aria-current={label === current ? 'page' : undefined}>
                <Icon size={16} strokeWidth={1.75} aria-hidden />
                {label}
                {count !== undefined && <span>{count}</span>}
              </a>
            </li>
          ))}
        </ul>
      </nav>
      <main className="workbench-main">
        <header className="workbench-head">
          <h1 className="text-heading">{title}</h1>
          {detail && <p>{detail}</p>}
          {tools && <div className="tools">{tools}</div>}
        </header>
        {children}
      </main>
    </div>
  )
}
