import { StudioSelect, type StudioSelectProps } from '../StudioSelect.tsx'
import { Field, type FieldWords } from './Field.tsx'
import styles from './fields.module.css'

type Props = FieldWords & Omit<StudioSelectProps, 'fullWidth' | 'size' | 'id'>

export const SelectField = ({ label, hint, error, className, ...select }: Props) => (
  <Field {...{ label, hint, error, className }}>
    {({ id }) => <StudioSelect {...select} id={id} className={styles.select} fullWidth />}
  </Field>
)
