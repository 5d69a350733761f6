import { NavLink, Outlet } from 'react-router'
import { useArrowGroup } from '../../components/arrow-group.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './Settings.module.css'

const PAGES = [
  ['general', 'General'],
  ['codebases', 'Working folders'],
  ['integrations', 'Integrations'],
  ['agents', 'Agents'],
  ['creative', 'Creative production'],
  ['ad-spend', 'Ad spend'],
] as const

export function Settings() {
  const workspace = useWorkspace()
  const group = useArrowGroup<HTMLElement>('down')
  return (
    <div className={styles.settings}>
      <div className={styles.side}>
        <h1>Settings</h1>
        <p title={workspace?.workspaceName}>{workspace?.workspaceName ?? 'Select a workspace'}</p>
        <nav aria-label="Settings" {...group}>
          {PAGES.map(([path, label]) => (
            <NavLink key={path} to={`/settings/${path}`} data-stop="" tabIndex={-1}>
              {label}
            </NavLink>
          ))}
        </nav>
      </div>
      <div className={styles.page}>
        {workspace ? (
          // Nothing typed for one workspace may end up in the next.
          <Outlet key={workspace.workspaceId} />
        ) : (
          <p>Select a workspace to manage its settings.</p>
        )}
      </div>
    </div>
  )
}
