import styles from './LaterScreen.module.css'
import { PageTitle } from './PageTitle.tsx'

/** Stands for a screen that is not built yet: its title, and one honest sentence. */
export function LaterScreen({ title, children }: { title: string; children: string }) {
  return (
    <div className={styles.screen}>
      <PageTitle title={title} />
      <p>{children}</p>
    </div>
  )
}
