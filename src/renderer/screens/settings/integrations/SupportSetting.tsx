import { Button } from '../../../components/Button.tsx'
import { Setting } from '../../../components/layout/SettingList.tsx'
import { useCxConnection, useCxMutations } from '../../../data/cases.data.ts'
import { counted } from '../../../lib/counted.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import { useAttempt } from '../attempt.ts'

/** Customers' conversations, where the tool server offers them. */
export function SupportSetting() {
  const { data: connection } = useCxConnection('company-mcp')
  const { configure } = useCxMutations()
  const { attempt, busy, failure } = useAttempt()
  if (!connection) return null
  const { importedCases, sync } = connection
  const { paused, lastCompletedAt, lastError } = sync
  const state = paused
    ? 'not brought in by itself while paused'
    : lastCompletedAt && `last brought in ${formatDateTime(lastCompletedAt)}`
  return (
    <Setting
      label="Customers’ cases"
      note={[counted(importedCases, 'case'), state].filter(Boolean).join(' · ')}
      failure={failure ?? lastError}
    >
      <Button
        size="small"
        busy={busy}
        onClick={() =>
          void attempt(
            () => configure({ source: 'company-mcp', paused: !paused }),
            'The source could not be changed.',
          )
        }
      >
        {paused ? 'Resume' : 'Pause'}
      </Button>
    </Setting>
  )
}
