import { Failed } from '../../components/ReadState.tsx'
import { useSalesChat } from '../../data/sales.data.ts'
import styles from './Sales.module.css'
import { SalesAgentRoom } from './SalesAgentRoom.tsx'

export function AudiencesChat() {
  const { data, error, retry } = useSalesChat()
  if (data)
    return (
      <SalesAgentRoom
        {...data}
        emptyText="Describe who you sell to and the agent writes the audiences, one or many at once."
        placeholder="Describe the audiences to create…"
      />
    )
  return (
    <aside className={styles.agent} aria-busy={!error}>
      {error && <Failed error="The audiences chat could not be loaded." retry={retry} />}
    </aside>
  )
}
