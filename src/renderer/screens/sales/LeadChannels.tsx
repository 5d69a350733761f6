import type { LeadChannel, SalesLead } from '@quorvane/api-server'
import { handleName, socialPlatformName } from '@quorvane/operating-contracts'
import { X } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { BareInput } from '../../components/fields/TextField.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { salesLabel } from '../../data/sales.model.ts'
import styles from './Sales.module.css'

type Handle = NonNullable<SalesLead['handles']>[number]

const NETWORKS = ['x', 'instagram', 'facebook', 'linkedin', 'tiktok', 'bluesky', 'reddit', 'telegram']
const MOST = 10
const nameOf = (platform: string) => salesLabel(socialPlatformName(platform))

interface LeadChannelsProps {
  channels: readonly LeadChannel[]
  handles: readonly Handle[]
  onChange(handles: Handle[]): void
  /** As saved: who is written to by them. */
  savedHandles: readonly Handle[]
  /** Null while there is nothing to send. */
  onSend: ((platform: string, to: string) => void) | null
  /** Why the message can't go out as it stands. */
  blocked: string | null
  sending: boolean
  /** Why the last message was not sent, or may not have been. */
  error: string | null
}

/** How a lead is called on social networks, and where the draft can reach them as a direct message. */
export function LeadChannels(props: LeadChannelsProps) {
  const { channels, handles, savedHandles, onChange, onSend, blocked, sending, error } = props
  const [platform, setPlatform] = useState('')
  const [typed, setTyped] = useState('')
  const free = NETWORKS.filter(network => handles.every(held => held.platform !== network))
  // Whoever pastes the address of a profile means its name.
  const handle = typed.includes('/') ? handleName(typed) : typed.trim()
  const networks = new Set([...handles.map(one => one.platform), ...channels.map(({ channel }) => channel)])

  const add = () => {
    if (!handleName(handle)) return
    onChange([...handles, { platform, handle }])
    setPlatform('')
    setTyped('')
  }
  return (
    <div className={styles.handles}>
      {error && <Failed error={error} />}
      {[...networks].map(network => {
        const held = handles.find(one => one.platform === network)
        const channel = channels.find(one => one.channel === network)
        const isEdited = held?.handle !== savedHandles.find(one => one.platform === network)?.handle
        // Networks take their time: until they have answered for this handle, what they said is of another.
        const told = !isEdited && channel?.handle === (held?.handle ?? null) ? channel : null
        const to = told?.to
        const why = isEdited ? 'Save the lead to write there.' : blocked
        return (
          <div key={network} className={styles.channel}>
            <span>{[nameOf(network), held?.handle].filter(Boolean).join(' · ')}</span>
            {held && (
              <IconButton
                label={`Remove ${nameOf(network)} handle`}
                onClick={() => onChange(handles.filter(other => other !== held))}
              >
                <X aria-hidden="true" />
              </IconButton>
            )}
            <small>
              {to &&
                handleName(to) !== handleName(held?.handle ?? '') &&
                `Goes to ${to}${held ? `, not to ${held.handle}` : ''}. `}
              {told?.reason}
            </small>
            {channel?.open && onSend && (
              <Button
                size="small"
                disabled={sending || !to || !!why}
                data-tooltip={why ?? undefined}
                onClick={() => to && onSend(network, to)}
              >
                Send on {nameOf(network)}
              </Button>
            )}
          </div>
        )
      })}
      {free.length > 0 && handles.length < MOST && (
        <StudioSelect
          ariaLabel="Network"
          placeholder="Add a handle"
          value={platform}
          options={free.map(value => ({ value, label: nameOf(value) }))}
          onChange={setPlatform}
        />
      )}
      {platform && (
        <>
          <BareInput
            label="Handle"
            // The lead would be saved without it.
            ref={field => field?.setCustomValidity(typed.trim() && 'Press “Add”, or empty this field.')}
            value={typed}
            maxLength={200}
            onChange={event => setTyped(event.target.value)}
            onKeyDown={event => event.key === 'Enter' && !event.nativeEvent.isComposing && add()}
          />
          <Button disabled={!handleName(handle)} onClick={add}>
            Add
          </Button>
        </>
      )}
    </div>
  )
}
