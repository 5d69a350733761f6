import { useId } from 'react'
import { TextField } from '../../components/fields/TextField.tsx'

/** A free text that proposes what other records already use. */
export function SuggestField(props: {
  label: string
  value: string
  suggestions: readonly string[]
  onChange(text: string): void
}) {
  const list = useId()
  return (
    <>
      <TextField
        label={props.label}
        value={props.value}
        maxLength={100}
        list={list}
        autoComplete="off"
        onChange={event => props.onChange(event.target.value)}
      />
      <datalist id={list}>
        {props.suggestions.map(value => (
          <option key={value} value={value} />
        ))}
      </datalist>
    </>
  )
}
