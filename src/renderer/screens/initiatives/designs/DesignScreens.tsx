import type { ReactNode } from 'react'
import { Button } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { RetryButton } from '../../../components/RetryButton.tsx'
import type { useInitiativeDesignScreens } from './designs.data.ts'
import styles from './designs.module.css'

/** What stands in place of the screens until there are any. */
export function DesignScreens({
  read: { screens, loading, error, retry },
  children,
}: {
  read: ReturnType<typeof useInitiativeDesignScreens>
  children: ReactNode
}) {
  if (loading) return <LoadingIndicator label="Loading screens…" />
  if (error)
    return (
      <p role="alert" className={styles.instead}>
        Screens couldn’t be loaded: {error} <RetryButton retry={retry} />
      </p>
    )
  return screens.length > 0 ? (
    children
  ) : (
    <p className={styles.instead}>This design has no rendered screens.</p>
  )
}

export interface Approval {
  canApprove: boolean
  approving: boolean
  approveError: string | null
  /** The founder corrected the design in the studio, and the version that is shown here lacks that. */
  changedInStudio: boolean
  onApprove(): void
}

export const ApproveDesign = ({ canApprove, approving, onApprove }: Approval) =>
  canApprove && (
    <Button variant="primary" busy={approving} busyLabel="Recording approval…" onClick={onApprove}>
      Approve exact design
    </Button>
  )

export const LeftInStudio = ({ changedInStudio }: Pick<Approval, 'changedInStudio'>) =>
  changedInStudio && (
    <p role="status" className={styles.leftInStudio}>
      Your later changes in the studio aren’t part of this design, and a Build wouldn’t have them. To include
      them, ask here for the design as it stands in the studio.
    </p>
  )

export const ApprovalFailure = ({ approveError }: Approval) =>
  approveError && (
    <p role="alert" className={styles.failure}>
      Approval was not recorded: {approveError}
    </p>
  )
