import { useState } from 'react'
import { Button } from '../components/Button.tsx'
import { authClient } from '../lib/auth-client.ts'
import styles from './GatePage.module.css'
import { Brand, GatePage } from './GatePage.tsx'

/** Nobody knows whether there is a session: to ask for a new sign-in would be wrong, and couldn't work either. */
export function Unreachable({ reason }: { reason: string }) {
  const [asking, setAsking] = useState(false)
  async function ask() {
    setAsking(true)
    await authClient.readSession()
    setAsking(false)
  }
  const isAnswer = reason && !reason.startsWith('Quorvane could not connect')
  return (
    <GatePage>
      <Brand />
      <h1>{isAnswer ? 'Quorvane can’t open' : 'Quorvane can’t reach its server'}</h1>
      <p role="status" className={styles.text}>
        {isAnswer
          ? reason
          : 'It keeps trying, and opens as soon as there is an answer. Nothing you saved is lost.'}
      </p>
      <Button size="large" busy={asking} onClick={ask}>
        Try now
      </Button>
    </GatePage>
  )
}
