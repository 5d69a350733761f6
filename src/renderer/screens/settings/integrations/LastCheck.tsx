import { Button } from '../../../components/Button.tsx'
import { Setting } from '../../../components/layout/SettingList.tsx'
import { useAttempt } from '../../../lib/attempt.ts'
import { formatDateTime } from '../../../lib/dates.ts'

interface Props {
  last: { at: string; error: string | null }
  onCheck(): Promise<unknown>
  /** Said when the check fails without words. */
  fallback: string
}

/** When a connection last answered, and the way to ask it again. */
export function LastCheck({ last, onCheck, fallback }: Props) {
  const { busy, failure, attempt } = useAttempt()
  return (
    <Setting label="Last check" note={formatDateTime(last.at)} failure={failure ?? last.error}>
      <Button size="small" busy={busy} onClick={() => void attempt(onCheck, fallback)}>
        Check now
      </Button>
    </Setting>
  )
}
