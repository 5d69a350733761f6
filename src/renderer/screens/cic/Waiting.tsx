import { Link } from 'react-router'
import { counted } from '../../lib/counted.ts'
import styles from './Cic.module.css'

export const customersWords = (customers: number) => `${counted(customers, 'customer case')} waiting for you`

export const CustomersLink = ({ customers }: { customers: number }) => (
  <Link to="/operations" state={{ view: 'needs_me' }} className={styles.all}>
    {customersWords(customers)}
  </Link>
)
