/*
 * Lets the user pick one mission or none from a select, translating between null outside and a
 * plain string value inside.
 */
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { useMissions } from '../../../data/mission-board.data.ts'

/**
 * Must never equal a mission's id, since choosing that mission would then be reported as null.
 */
const NONE = 'none'

interface InitiativeSelectProps {
  missionId: string | null
  onChange(missionId: string | null): void
}

/** The initiative that something made elsewhere belongs to. */
export function InitiativeSelect({ missionId, onChange }: InitiativeSelectProps) {
  const initiatives = useMissions().map(({ id, title }) => ({ value: id, label: title }))
  return (
    <SelectField
      label="Initiative"
      value={missionId ?? NONE}
      options={[{ value: NONE, label: 'None' }, ...initiatives]}
      onChange={id => onChange(id === NONE ? null : id)}
    />
  )
}
