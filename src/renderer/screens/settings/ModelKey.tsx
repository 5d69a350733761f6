import { type FormEvent, useEffect, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { Section } from '../../components/Section.tsx'
import { useAttempt } from '../../lib/attempt.ts'
import { authClient } from '../../lib/auth-client.ts'
import { desktopBridge } from '../../lib/desktop.ts'
import styles from './Settings.module.css'

/** The founder's own key for DeepSeek: proved before it is kept, encrypted on this device, and never shown again. */
export function ModelKey() {
  const keys = desktopBridge()?.deepseek
  const accountId = authClient.useSession().data?.user.id
  const [configured, setConfigured] = useState<boolean | null>(null)
  const [key, setKey] = useState('')
  const { busy, failure, attempt } = useAttempt()

  useEffect(() => {
    if (!keys || !accountId) return
    let isHere = true
    keys.status(accountId).then(
      status => isHere && setConfigured(status.configured),
      () => {},
    )
    return () => {
      isHere = false
    }
  }, [keys, accountId])

  const save = (value: string | null) =>
    attempt(async () => {
      if (!keys || !accountId) return
      setConfigured((await keys.save(accountId, value)).configured)
      setKey('')
    }, 'The key could not be saved.')

  function submit(event: FormEvent) {
    event.preventDefault()
    void save(key)
  }
  return (
    <Section label="Model key">
      <SettingList>
        <Setting
          label="DeepSeek"
          note={
            !keys
              ? 'Keys are kept on the device where agents run: add yours in the desktop application there, which needs a display.'
              : configured
                ? 'Your key is kept on this device. Agents can run on DeepSeek here.'
                : 'With your own API key, agents can run on DeepSeek. It stays encrypted on this device.'
          }
          failure={failure}
        >
          {configured && (
            <Button busy={busy} onClick={() => save(null)}>
              Remove key
            </Button>
          )}
        </Setting>
      </SettingList>
      {configured === false && (
        <form className={styles.key} onSubmit={submit}>
          <TextField
            label="DeepSeek API key"
            type="password"
            autoComplete="off"
            value={key}
            onChange={event => setKey(event.target.value)}
          />
          <Button type="submit" disabled={!key.trim()} busy={busy} busyLabel="Checking…">
            Save key
          </Button>
        </form>
      )}
    </Section>
  )
}
