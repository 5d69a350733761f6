import { NO_CASE } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { Setting } from '../../../components/layout/SettingList.tsx'
import { useCxConnection, useCxMutations } from '../../../data/cases.data.ts'
import { useAttempt } from '../../../lib/attempt.ts'
import { counted } from '../../../lib/counted.ts'
import { formatDateTime } from '../../../lib/dates.ts'

const STAYS_OUT = `Newsletters and answers to what you wrote first stay out. So does what a Gmail filter labels “${NO_CASE}”, such as a shop’s notices of orders: have it look for their sender and for words in quotation marks that no customer writes, such as "placed by". If the label comes later, their cases close, unless you or the support agent mean to answer.`

/** Customers' conversations, where a source has them. */
export function SupportSetting({ source }: { source: 'company-mcp' | 'gmail' }) {
  const { data: connection } = useCxConnection(source)
  const { configure, bringIn } = useCxMutations()
  const { attempt, busy, failure } = useAttempt()
  if (!connection) return null
  const { importedCases, sync } = connection
  const { paused, lastCompletedAt, lastError } = sync
  const isUnused = source === 'gmail' && paused && !lastCompletedAt && !importedCases
  const state = paused
    ? 'not brought in by itself while paused'
    : lastCompletedAt
      ? `last brought in ${formatDateTime(lastCompletedAt)}`
      : !lastError && 'being brought in'
  return (
    <Setting
      label="Customers’ cases"
      note={
        isUnused
          ? `Letters that customers write to this mailbox can become cases, those of the last 30 days included. ${STAYS_OUT}`
          : [counted(importedCases, 'case'), state].filter(Boolean).join(' · ') +
            (source === 'gmail' ? `. ${STAYS_OUT}` : '')
      }
      failure={failure ?? lastError}
    >
      <Button
        size="small"
        busy={busy}
        onClick={() =>
          void attempt(async () => {
            await configure({ source, paused: !paused })
            if (paused) await bringIn(connection.id)
          }, 'The source could not be changed.')
        }
      >
        {isUnused ? 'Bring in cases' : paused ? 'Resume' : 'Pause'}
      </Button>
    </Setting>
  )
}
