import { Link } from 'react-router'
import words from '../../components/words.module.css'

/** The way to paid takes, for where they are asked for without a connection. */
export const ConnectFal = () => (
  <>
    <Link to="/settings/integrations?open=fal" className={words.link}>
      Connect fal
    </Link>{' '}
    to generate takes.
  </>
)
