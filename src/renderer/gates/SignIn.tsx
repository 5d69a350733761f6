import type { CodePlace } from '@shared/session.ts'
import { type ChangeEvent, type SyntheticEvent, useState } from 'react'
import { Button } from '../components/Button.tsx'
import { TextField } from '../components/fields/TextField.tsx'
import { authClient } from '../lib/auth-client.ts'
import styles from './GatePage.module.css'
import { Brand, GatePage } from './GatePage.tsx'

const NOT_SENT = 'Quorvane could not send the code. Try again.'
const NOT_CONNECTED = 'Quorvane could not connect. Try again.'
const NOT_COMPLETED = 'Sign-in could not be completed. Try again.'

const sentence = (cause: unknown, fallback: string) => (cause instanceof Error ? cause.message : fallback)

export function SignIn() {
  const [step, setStep] = useState<'email' | 'otp'>('email')
  const [email, setEmail] = useState('')
  const [code, setCode] = useState('')
  const [error, setError] = useState('')
  const [place, setPlace] = useState<CodePlace>()
  const [busy, setBusy] = useState(false)
  const address = email.trim()
  const hint =
    place === 'terminal' && 'No mail is set up: the code stands in the terminal that runs Quorvane.'

  async function send(event: SyntheticEvent) {
    event.preventDefault()
    if (!address || busy) return
    setBusy(true)
    setError('')
    try {
      setPlace(await authClient.emailOtp.sendVerificationOtp({ email: address, type: 'sign-in' }))
      setStep('otp')
    } catch (cause) {
      setError(sentence(cause, NOT_SENT))
    }
    setBusy(false)
  }

  async function enter(event: ChangeEvent<HTMLInputElement>) {
    const digits = event.target.value.replace(/\D/g, '')
    setCode(digits)
    if (digits.length !== 6 || busy) return
    setBusy(true)
    setError('')
    const answer = await authClient.signIn
      .emailOtp({ email: address, otp: digits })
      .catch((cause: unknown) => ({ error: { message: sentence(cause, NOT_CONNECTED) } }))
    // Signed in: this screen stays at work until the gate replaces it.
    if (!answer.error) return
    setError(answer.error.message || NOT_COMPLETED)
    setCode('')
    setBusy(false)
  }

  function differentEmail() {
    setStep('email')
    setCode('')
    setError('')
  }

  return (
    <GatePage>
      <Brand />
      <h1>Sign in</h1>
      {step === 'email' ? (
        <form key="email" onSubmit={send} className={styles.form} noValidate>
          <TextField
            label="Email"
            type="email"
            autoComplete="email"
            placeholder="you@company.com"
            scale="large"
            autoFocus
            value={email}
            error={error}
            onChange={event => setEmail(event.target.value)}
          />
          <Button
            type="submit"
            variant="primary"
            size="large"
            busy={busy}
            busyLabel="Sending…"
            disabled={!address}
          >
            Send code
          </Button>
        </form>
      ) : (
        <form key="otp" onSubmit={event => event.preventDefault()} className={styles.form}>
          <TextField
            label={`Code sent to ${address}`}
            hint={hint}
            className={styles.code}
            inputMode="numeric"
            autoComplete="one-time-code"
            maxLength={6}
            placeholder="······"
            scale="large"
            autoFocus
            value={code}
            error={error && hint ? `${error} ${hint}` : error}
            onChange={enter}
          />
          <div className={styles.back}>
            <Button variant="quiet" size="small" onClick={differentEmail}>
              ← Different email
            </Button>
            <Button variant="quiet" size="small" disabled={busy} onClick={send}>
              Send a new code
            </Button>
          </div>
        </form>
      )}
    </GatePage>
  )
}
