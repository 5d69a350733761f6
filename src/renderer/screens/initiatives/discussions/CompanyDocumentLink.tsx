/*
 * Links to the company document, or says in its place that the read failed, is still under way or
 * found none.
 */
import { LinkButton } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { useCompanyDocument } from '../../../data/company-docs.data.ts'
import styles from './discussions.module.css'

/** Leads from any talk about the company to what is written down about it. */
export function CompanyDocumentLink() {
  const { document, loading, error } = useCompanyDocument()
  if (error)
    return (
      <span role="alert" className={styles.error}>
        {error}
      </span>
    )
  if (loading) return <LoadingIndicator compact label="Loading company document…" />
  // Asked only after error and loading, so a failed or unfinished read is not mistaken for a
  // missing document.
  if (!document) return <span className={styles.dim}>No company document yet.</span>
  return <LinkButton to={`/artifacts/${encodeURIComponent(document.id)}`}>Company document</LinkButton>
}
