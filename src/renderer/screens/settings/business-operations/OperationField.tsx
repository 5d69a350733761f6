import type { OperationField as Field } from '@quorvane/operating-contracts'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'

interface Props {
  field: Field
  text: string
  onChange(text: string): void
}

/** The control that a contract's field asks for. */
export function OperationField({ field, text, onChange }: Props) {
  const { label, required } = field
  const typed = {
    label,
    required,
    value: text,
    onChange: (event: { target: { value: string } }) => onChange(event.target.value),
    autoComplete: 'off',
  }
  switch (field.type) {
    case 'enum':
      return <Choice {...{ label, required, text, onChange }} options={field.options} />
    case 'boolean':
      return <Choice {...{ label, required, text, onChange }} options={['true', 'false']} />
    case 'identity':
      return (
        <TextField {...typed} maxLength={200} spellCheck={false} hint="Use the exact account or record ID." />
      )
    case 'text':
      return <TextField {...typed} maxLength={field.maxLength} />
    case 'integer':
      return <TextField {...typed} type="number" min={field.minimum} max={field.maximum} />
    default:
      return field satisfies never
  }
}

const Choice = ({
  label,
  required,
  text,
  options,
  onChange,
}: Pick<Props, 'text' | 'onChange'> & { label: string; required: boolean; options: readonly string[] }) => (
  <SelectField
    label={label}
    value={text}
    onChange={onChange}
    options={[
      ...options.map(option => ({ value: option, label: option })),
      // Only once there is a choice to take back.
      ...(text && !required ? [{ value: '', label: 'No choice' }] : []),
    ]}
  />
)
