import { Search } from 'lucide-react'
import { ProductMark } from '../components/ProductMark.tsx'
import { desktopBridge } from '../lib/desktop.ts'
import { AccountMenu } from './AccountMenu.tsx'
import { NotificationsMenu } from './notifications/NotificationsMenu.tsx'
import { OfflineSign } from './OfflineSign.tsx'
import styles from './TitleBar.module.css'
import { UpdateReadyPill } from './UpdateReadyPill.tsx'
import { WorkspaceSwitch } from './WorkspaceSwitch.tsx'

/** Also what the window is dragged by. */
export function TitleBar({ locked, onPalette }: { locked: boolean; onPalette(): void }) {
  return (
    <header className={styles.bar} data-mac={desktopBridge()?.platform === 'darwin' || undefined}>
      <div className={styles.start}>
        <ProductMark size={24} />
        <span className={styles.product}>Quorvane</span>
        <WorkspaceSwitch />
      </div>
      <button type="button" className={styles.palette} onClick={onPalette} disabled={locked}>
        <Search size={14} aria-hidden="true" />
        <span>Go to a screen or Initiative…</span>
        <kbd>⌘K</kbd>
      </button>
      <div className={styles.end}>
        <OfflineSign />
        <UpdateReadyPill />
        <NotificationsMenu />
        <AccountMenu />
      </div>
    </header>
  )
}
