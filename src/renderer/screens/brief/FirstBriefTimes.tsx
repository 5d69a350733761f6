import { Link } from 'react-router'
import { useScheduleZone } from '../../data/account.data.ts'
import { briefTimes } from '../../data/automations.model.ts'
import { useNativeRuntimes } from '../../data/runtimes.data.ts'
import styles from './Brief.module.css'

/** When the first brief comes, or why none can be written. */
export function FirstBriefTimes({ agents }: { agents: Parameters<typeof briefTimes>[0] }) {
  const zone = useScheduleZone()
  const { lacksTool } = useNativeRuntimes()
  if (!lacksTool) return briefTimes(agents, zone)
  return (
    <>
      No agent tool is ready to write it.{' '}
      <Link to="/connect" className={styles.link}>
        Set one up
      </Link>
    </>
  )
}
