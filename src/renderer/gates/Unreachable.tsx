import { PREPARING_RECORDS } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../components/Button.tsx'
import { authClient } from '../lib/auth-client.ts'
import styles from './GatePage.module.css'
import { Brand, GatePage } from './GatePage.tsx'

const NO_ANSWER = 'It keeps trying, and opens as soon as there is an answer. Nothing you saved is lost.'

function explained(reason: string) {
  if (reason === PREPARING_RECORDS) return { title: 'Quorvane is getting ready', text: reason }
  if (!reason || reason.startsWith('Quorvane could not connect'))
    return { title: 'Quorvane can’t reach its server', text: NO_ANSWER }
  return { title: 'Quorvane can’t open', text: reason }
}

/** Nobody knows whether there is a session: to ask for a new sign-in would be wrong, and couldn't work either. */
export function Unreachable({ reason }: { reason: string }) {
  const [asking, setAsking] = useState(false)
  async function ask() {
    setAsking(true)
    await authClient.readSession()
    setAsking(false)
  }
  const { title, text } = explained(reason)
  return (
    <GatePage>
      <Brand />
      <h1>{title}</h1>
      <p role="status" className={styles.text}>
        {text}
      </p>
      {reason !== PREPARING_RECORDS && (
        <Button size="large" busy={asking} onClick={ask}>
          Try now
        </Button>
      )}
    </GatePage>
  )
}
