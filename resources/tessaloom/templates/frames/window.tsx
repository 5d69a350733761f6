// The window of a desktop application. The studio draws nothing around it, so its title bar belongs to the design;
// its panes scroll by themselves.
import type { ReactNode } from 'react'
import './window.css'

export function Window(props: {
  title: string
  tools?: ReactNode
  sidebar?: ReactNode
  inspector?: ReactNode
  /** What just happened, and the keys that help now. */
  status?: ReactNode
  children: ReactNode
}) {
  return (
    <div className="window">
      <header className="window-title">
        <span className="lights" aria-hidden>
          <i />
          <i />
          <i />
        </span>
        <h1 className="text-rowtitle">{props.title}</h1>
        <div className="tools">{props.tools}</div>
      </header>
      <div className="window-panes">
        {props.sidebar && <aside>{props.sidebar}</aside>}
        <main>{props.children}</main>
        {props.inspector && <aside>{props.inspector}</aside>}
      </div>
      <footer className="window-status">{props.status}</footer>
    </div>
  )
}
