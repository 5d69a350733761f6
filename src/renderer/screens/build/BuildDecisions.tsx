import type { BuildDetail } from '../../data/builds.model.ts'
import { useDecisionQueue } from '../../data/decisions.data.ts'
import { PendingRuleChanges, PlanChanges, pendingRuleChanges } from '../decisions/embed.ts'
import styles from './Build.module.css'

/** Changes of the Build's own plan, and of the guidance that it works by. */
export function BuildDecisions({ session }: { session: BuildDetail }) {
  const queue = useDecisionQueue(`build ${session.id}`)
  const plans = queue.all.filter(item => item.missionId === session.initiative?.id)
  const rules = pendingRuleChanges(queue.all.filter(item => item.missionId === session.id))
  return (
    <>
      <PlanChanges items={plans} queue={queue} />
      {rules.length > 0 && (
        <PendingRuleChanges
          items={rules}
          decided={queue.decided}
          onApprove={queue.approve}
          onReject={queue.reject}
        />
      )}
      {queue.error && (
        <p role="alert" className={styles.error}>
          {queue.error}
        </p>
      )}
    </>
  )
}
