import { Link } from 'react-router'
import { LinkButton } from '../../../components/Button.tsx'
import styles from './discussions.module.css'

/** What the agent wrote down in a discussion. */
export const DiscussionNotes = ({ notes }: { notes: readonly { id: string; title: string }[] }) => (
  <>
    <p className={styles.dim}>Working ideas, hypotheses, and unresolved questions from this discussion.</p>
    {notes.length === 0 && <p>No notes saved yet.</p>}
    {notes.length > 0 && (
      <ul>
        {notes.map(({ id, title }) => (
          <li key={id} className={styles.note}>
            <Link to={`/artifacts/${encodeURIComponent(id)}`}>{title}</Link>
          </li>
        ))}
      </ul>
    )}
    <p className={styles.library}>
      <LinkButton to="/company">Open Library working docs</LinkButton>
    </p>
  </>
)
