import type { DesktopBridge } from '@shared/bridge.ts'
import { useState } from 'react'
import { Button } from '../components/Button.tsx'
import { desktopBridge } from '../lib/desktop.ts'
import { ipcErrorMessage } from '../lib/errors.ts'
import styles from './GatePage.module.css'
import { Brand, GatePage } from './GatePage.tsx'
import { fetchUpdate, type UpdateStep } from './update-sequence.ts'

/** The server refuses this version: nothing else can be done here but to replace it. */
export function UpdateRequired({ message }: { message: string }) {
  const updates = desktopBridge()?.updates
  return (
    <GatePage role="alert">
      <Brand />
      <h1>Update required</h1>
      <p className={styles.text}>{message}</p>
      {updates ? (
        <UpdateControls updates={updates} />
      ) : (
        <p className={styles.text}>Install the current Quorvane desktop app, then open it again.</p>
      )}
    </GatePage>
  )
}

const AT_WORK = { checking: 'Checking…', downloading: 'Downloading…' }

function UpdateControls({ updates }: { updates: DesktopBridge['updates'] }) {
  const [step, setStep] = useState<UpdateStep>('idle')
  const [failure, setFailure] = useState('')
  const atWork = step === 'checking' || step === 'downloading'

  async function attempt(work: () => Promise<void>, fallback: string) {
    setFailure('')
    try {
      await work()
    } catch (cause) {
      setFailure(ipcErrorMessage(cause, fallback))
      setStep('failed')
    }
  }
  const install = () => attempt(() => updates.install(), 'The update could not be installed.')
  const update = () =>
    attempt(() => fetchUpdate(updates, setStep).then(() => setStep('ready')), 'The update did not finish.')

  return (
    <div className={styles.row}>
      <Button variant="primary" size="large" disabled={atWork} onClick={step === 'ready' ? install : update}>
        {atWork ? AT_WORK[step] : step === 'ready' ? 'Install and restart' : 'Update Quorvane'}
      </Button>
      {failure && <p className={styles.error}>{failure}</p>}
    </div>
  )
}
