import type { ComponentProps } from 'react'
import { classes } from '../classes.ts'
import { Field, type FieldWords } from './Field.tsx'
import styles from './fields.module.css'

export interface TextFieldProps extends FieldWords, Omit<ComponentProps<'input'>, 'className'> {
  /** Size of the field itself: `large` for a screen that asks for one thing only. */
  scale?: 'regular' | 'large'
}

/** Also for dates (`type="date"`), addresses and passwords. */
export function TextField({ label, hint, error, id, className, scale, ...input }: TextFieldProps) {
  return (
    <Field {...{ label, hint, error, id, className }}>
      {control => (
        <input {...input} {...control} className={classes(styles.input, scale === 'large' && styles.large)} />
      )}
    </Field>
  )
}

interface LinkFieldProps extends Omit<TextFieldProps, 'type' | 'value' | 'onChange'> {
  value: string
  onChange(link: string): void
}

/** A name as people write it, such as "havn.example/berths". */
const WITHOUT_SCHEME = /^[^\s:/@]+\.[^\s:/@]+(\/\S*)?$/

/** For addresses on the web; they get their "https://" once they are written. */
export const LinkField = ({ value, onChange, ...field }: LinkFieldProps) => (
  <TextField
    {...field}
    type="url"
    value={value}
    onChange={event => onChange(event.target.value)}
    onBlur={() => WITHOUT_SCHEME.test(value.trim()) && onChange(`https://${value.trim()}`)}
  />
)

export interface TextAreaProps extends FieldWords, Omit<ComponentProps<'textarea'>, 'className'> {
  /** Holds a whole document: as tall as its text, and the page scrolls instead. */
  isDocument?: boolean
}

/** Several lines; grows with its text up to a limit. */
export function TextArea({ label, hint, error, id, className, isDocument, ...area }: TextAreaProps) {
  return (
    <Field {...{ label, hint, error, id, className }}>
      {control => (
        <textarea
          rows={3}
          {...area}
          {...control}
          data-document={isDocument || undefined}
          className={classes(styles.input, styles.area)}
        />
      )}
    </Field>
  )
}

/** For a row that already says what stands in it. */
export const BareInput = ({
  label,
  className,
  ...input
}: Omit<ComponentProps<'input'>, 'aria-label'> & { label: string }) => (
  <input {...input} aria-label={label} className={classes(styles.input, className)} />
)
