import { ArrowLeft } from 'lucide-react'
import { Link, useLocation } from 'react-router'
import { useWorkspaceSetup } from '../data/workspace-setup.data.ts'
import styles from './Shell.module.css'

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
const PLACES = ['/settings/', '/build/', '/cx', '/insights']

/** The way back for a founder whom workspace setup sent to another screen. */
export function SetupReturnLink() {
  const { pathname, search } = useLocation()
  const reference = new URLSearchParams(search).get('setupReturn')
  const applies = reference && UUID.test(reference) && PLACES.some(place => pathname.startsWith(place))
  return applies ? <ScopedReturn reference={reference} /> : null
}

export function ScopedReturn({ reference }: { reference: string }) {
  const { data: setup } = useWorkspaceSetup(reference)
  if (setup?.discussionId !== reference) return null
  const unfinished = reference === setup.intakeId && !setup.completedAt
  return (
    <Link to={`/initiatives/${reference}`} className={styles.return}>
      <ArrowLeft size={14} aria-hidden="true" />
      {unfinished ? 'Return to workspace setup' : 'Return to the discussion'}
    </Link>
  )
}
