/*
 * Shows a lead's social handles as removable entries and lets another be added in two steps: pick
 * a network, then type the name. The handles belong to the caller, and a change goes out as a
 * whole new list through onChange. Only the half-made entry, its network and its text, is kept
 * here.
 */
import type { SalesLead } from '@quorvane/api-server'
import { socialPlatformName } from '@quorvane/operating-contracts'
import { X } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { BareInput } from '../../components/fields/TextField.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { salesLabel } from '../../data/sales.model.ts'
import styles from './Sales.module.css'

type Handle = NonNullable<SalesLead['handles']>[number]

/**
 * Limits only what can be added. A held handle on some other network is still shown and can be
 * removed.
 */
const NETWORKS = ['x', 'instagram', 'facebook', 'linkedin', 'tiktok', 'bluesky', 'reddit', 'telegram']
/**
 * There are eight networks to offer, so this cap hides the picker only when the list also holds
 * platforms from outside NETWORKS or repeats.
 */
const MOST = 10
const nameOf = (platform: string) => salesLabel(socialPlatformName(platform))

/** How a lead is called on social networks, one name a network. */
export function LeadHandles(props: { handles: readonly Handle[]; onChange(handles: Handle[]): void }) {
  const { handles, onChange } = props
  const [platform, setPlatform] = useState('')
  const [typed, setTyped] = useState('')
  // Leaving out networks already held keeps it to one handle each, which the entries rely on: the
  // platform is their key.
  const free = NETWORKS.filter(network => handles.every(held => held.platform !== network))
  const handle = typed.trim()

  const add = () => {
    // The Add button is off for blank text, but Enter in the input comes straight here, so the
    // check is needed.
    if (!handle) return
    onChange([...handles, { platform, handle }])
    // Clearing the network also takes the input away, since it is drawn only while one is picked.
    setPlatform('')
    setTyped('')
  }
  return (
    <div className={styles.handles}>
      {handles.map(held => (
        <span key={held.platform}>
          {nameOf(held.platform)} · {held.handle}
          <IconButton
            label={`Remove ${nameOf(held.platform)} handle`}
            onClick={() => onChange(handles.filter(other => other !== held))}
          >
            <X aria-hidden="true" />
          </IconButton>
        </span>
      ))}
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
            value={typed}
            maxLength={200}
            onChange={event => setTyped(event.target.value)}
            onKeyDown={event => event.key === 'Enter' && !event.nativeEvent.isComposing && add()}
          />
          <Button disabled={!handle} onClick={add}>
            Add
          </Button>
        </>
      )}
    </div>
  )
}
