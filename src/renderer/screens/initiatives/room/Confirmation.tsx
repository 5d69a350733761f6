import { type ReactNode, useState } from 'react'
import { useNavigate } from 'react-router'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { failureMessage } from '../../../lib/errors.ts'
import { useScope } from '../../../lib/scope.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'
import { useAbandoned } from './abandoned.ts'
import { useInRoom } from './in-room.ts'

export type Confirmed = 'abandon' | 'restart' | 'archive'

/** Asks before the steps that can't be taken back. */
export function Confirmation({ what, onClose }: { what: Confirmed; onClose(): void }) {
  const { mission, actions } = useInRoom()
  const navigate = useNavigate()
  const { id } = mission
  const abandoned = useAbandoned(mission, what === 'abandon')
  const isSetUp = useWorkspace()?.setupComplete
  switch (what) {
    case 'abandon':
      return (
        <Asked
          title="Abandon initiative"
          description={abandoned}
          act={() => actions.close(id)}
          onDone={onClose}
          onClose={onClose}
        />
      )
    case 'restart':
      return (
        <Asked
          title="Restart intake"
          description={
            isSetUp
              ? 'This conversation is archived with its goals, and a new intake starts. The company document stays.'
              : 'The company document, setup choices and checks are deleted, and this conversation is archived with its goals. Intake starts again from nothing.'
          }
          act={() => actions.restartIntake(id)}
          onDone={next => navigate(`/initiatives/${next}`)}
          onClose={onClose}
        />
      )
    case 'archive':
      return (
        <Asked
          title="Archive discussion"
          description="This discussion moves to the archived list. Its messages, notes, and provider history stay available."
          act={() => actions.close(id)}
          onDone={() => navigate('/company/discussions')}
          onClose={onClose}
        />
      )
    default:
      return what satisfies never
  }
}

function Asked<Result>({
  title,
  description,
  act,
  onDone,
  onClose,
}: {
  /** Also the label of its button. */
  title: string
  description: ReactNode
  act(): Promise<Result>
  onDone(result: Result): void
  onClose(): void
}) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const isHere = useScope()
  async function confirm() {
    const stillHere = isHere()
    setBusy(true)
    setError(null)
    try {
      const result = await act()
      if (stillHere()) onDone(result)
      else onClose()
    } catch (cause) {
      setError(failureMessage(cause, 'That did not work. Try again.'))
    }
    setBusy(false)
  }
  return (
    <ConfirmDialog
      title={title}
      description={description}
      confirmLabel={title}
      busy={busy}
      error={error}
      onConfirm={confirm}
      onClose={onClose}
    />
  )
}
