/*
 * Parts of a design result that the card in the conversation and the full-size viewer both draw.
 * `DesignScreens` decides whether the screens passed as children are shown at all, and the others
 * draw approval, its failure and the hint about studio changes from one `Approval`. Nothing is
 * kept here: approving goes to the caller, and the worded request goes into the room's draft.
 */
import type { ReactNode } from 'react'
import { Button } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { RetryButton } from '../../../components/RetryButton.tsx'
import type { InitiativeDesignJob } from '../../../data/initiative-links.model.ts'
import { useComposing } from '../room/in-room.ts'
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
  // The order matters: while loading and after an error `screens` is empty too, and would be taken
  // for a design without any.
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
  /** To where the founder writes to the agent. */
  toComposer(): void
  onApprove(): void
}

/**
 * Renders nothing when approval is not possible, so callers can place it without asking first.
 */
export const ApproveDesign = ({ canApprove, approving, onApprove }: Approval) =>
  canApprove && (
    <Button variant="primary" busy={approving} busyLabel="Recording approval…" onClick={onApprove}>
      Approve exact design
    </Button>
  )

interface Left extends Pick<Approval, 'changedInStudio' | 'toComposer'> {
  job: InitiativeDesignJob
}

/**
 * What remains of the props is just what `AskForThem` needs, the job and the way to the composer.
 */
export const LeftInStudio = ({ changedInStudio, ...asking }: Left) =>
  changedInStudio && (
    <p role="status" className={styles.leftInStudio}>
      Your later changes in the studio aren’t part of this design, and a Build wouldn’t have them. To include
      them, ask here for the design as it stands in the studio. <AskForThem {...asking} />
    </p>
  )

/** Words the request, and leaves the sending to the founder. */
function AskForThem({ job, toComposer }: Omit<Left, 'changedInStudio'>) {
  const { draft } = useComposing()
  const request = `Please ask for the design “${job.title}” as it stands in the studio, with my changes there and no others.`
  return (
    <button
      type="button"
      className={styles.ask}
      onClick={() => {
        // A second press does not add the request again. Words already in the draft stay, with the
        // request after a blank line; a draft of mere spaces is replaced.
        if (!draft.value.includes(request))
          draft.setValue(draft.value.trim() ? `${draft.value}\n\n${request}` : request)
        toComposer()
      }}
    >
      Write this request
    </button>
  )
}

export const ApprovalFailure = ({ approveError }: Approval) =>
  approveError && (
    <p role="alert" className={styles.failure}>
      Approval was not recorded: {approveError}
    </p>
  )
