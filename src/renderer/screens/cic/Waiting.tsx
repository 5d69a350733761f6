import { Link } from 'react-router'
import { counted } from '../../lib/counted.ts'
import styles from './Cic.module.css'
import { useCicOverview } from './overview.data.ts'

export const customersWords = (customers: number) => `${counted(customers, 'customer case')} waiting for you`

export const CustomersLink = ({ customers }: { customers: number }) => (
  <Link to="/operations" state={{ view: 'needs_me' }} className={styles.all}>
    {customersWords(customers)}
  </Link>
)

/** What waits for the founder without a decision; nothing when nothing does. */
export function useWaitingElsewhere() {
  const { attention, customers } = useCicOverview()
  // The queue has what is decided in a customer's case.
  const others = attention.filter(({ kind }) => kind !== 'cx').length
  if (!customers && !others) return null
  return (
    <>
      {customers > 0 && <CustomersLink customers={customers} />}
      {customers > 0 && others > 0 && ' · '}
      {others > 0 && (
        <Link to="/" className={styles.all}>
          {counted(others, 'thing')} for you under CIC
        </Link>
      )}
    </>
  )
}
