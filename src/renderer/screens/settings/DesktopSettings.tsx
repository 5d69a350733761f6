// What only the desktop application has: its version, its work on this device, and its report for support.
import type { DesktopBridge } from '@shared/bridge.ts'
import type { RunnerReport, RunnerState } from '@shared/device.ts'
import type { UpdateState } from '@shared/updates.ts'
import { useEffect, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { Section } from '../../components/Section.tsx'
import { Switch } from '../../components/Switch.tsx'
import { useUpdateState } from '../../data/update-state.ts'
import { useAttempt } from '../../lib/attempt.ts'
import { desktopBridge } from '../../lib/desktop.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

export function DesktopSettings() {
  const desktop = desktopBridge()
  if (!desktop) return null
  return (
    <Section label="Desktop application">
      <SettingList>
        <Updates updates={desktop.updates} />
        <AgentWork runner={desktop.runner} />
        <KeepAwake device={desktop.device} />
        <Diagnostics diagnostics={desktop.diagnostics} />
      </SettingList>
    </Section>
  )
}

function updateNote({ status, checkedAt, nextVersion = '' }: UpdateState): string | undefined {
  switch (status) {
    case 'available':
      return `Quorvane ${nextVersion} is available.`
    case 'downloaded':
      return `Quorvane ${nextVersion} is ready to install. Your work stays as it is.`
    case 'idle':
      return checkedAt && 'Up to date.'
    case 'checking':
    case 'error':
      return undefined
  }
}

function Updates({ updates }: { updates: DesktopBridge['updates'] }) {
  const state = useUpdateState()
  const { busy, failure, attempt } = useAttempt()
  if (!state) return null

  const label = `Quorvane ${state.version ?? ''}`
  if (state.supported === false) return <Setting label={label} note="This copy doesn’t update itself." />
  const next = {
    available: ['Download', 'Downloading…', updates.download, 'The update could not be downloaded.'],
    downloaded: ['Install and restart', 'Installing…', updates.install, 'The update could not be installed.'],
  } as const
  const [action, atWork, run, fallback] =
    state.status === 'available' || state.status === 'downloaded'
      ? next[state.status]
      : (['Check for updates', 'Checking…', updates.check, 'Could not check for an update.'] as const)
  return (
    <Setting
      label={label}
      note={updateNote(state)}
      failure={failure ?? (state.status === 'error' ? state.message : null)}
    >
      <Button
        variant={state.status === 'downloaded' ? 'primary' : 'secondary'}
        busy={busy || state.status === 'checking'}
        busyLabel={atWork}
        onClick={() => void attempt(run, fallback)}
      >
        {action}
      </Button>
    </Setting>
  )
}

const CONNECTIONS: Record<RunnerState, string> = {
  connected: 'Connected: agents can work here.',
  connecting: 'Connecting…',
  update_required: 'Update Quorvane, so that agents can work here again.',
  disconnected: 'Not connected. Their work waits until it is.',
}

function AgentWork({ runner }: { runner: DesktopBridge['runner'] }) {
  const [{ status, detail }, setState] = useState<RunnerReport>({ status: 'connecting' })
  useEffect(() => {
    let isCurrent = true
    const stop = runner.onStatus(pushed => {
      isCurrent = false
      setState(pushed)
    })
    runner.status().then(
      known => isCurrent && setState(known),
      () => {},
    )
    return () => {
      isCurrent = false
      stop()
    }
  }, [runner])
  return <Setting label="Agents on this device" note={detail || CONNECTIONS[status]} />
}

function KeepAwake({ device }: { device: DesktopBridge['device'] }) {
  const [on, setOn] = useState<boolean | null>(null)
  const { failure, attempt } = useAttempt()
  useEffect(() => {
    device.settings().then(
      ({ keepAwake }) => setOn(keepAwake),
      () => {},
    )
  }, [device])
  function change(next: boolean) {
    setOn(next)
    void attempt(() => device.setKeepAwake(next), 'This choice could not be kept.')
  }
  return (
    <Setting label="Stay awake while agents work on this device" failure={failure}>
      <Switch
        checked={on ?? true}
        disabled={on === null}
        onChange={change}
        ariaLabel="Stay awake while agents work on this device"
      />
    </Setting>
  )
}

function Diagnostics({ diagnostics }: { diagnostics: DesktopBridge['diagnostics'] }) {
  const workspace = useWorkspace()
  const [copied, setCopied] = useState(false)
  const { busy, failure, attempt } = useAttempt()
  async function copy() {
    setCopied(false)
    const { bytes } = await diagnostics.copy(workspace?.workspaceSlug)
    setCopied(bytes > 0)
  }
  return (
    <Setting
      label="Diagnostics"
      note={
        copied ? 'Copied. Paste the report into your message to support.' : 'A report without your secrets.'
      }
      failure={failure}
    >
      <Button
        variant="quiet"
        onClick={() => void attempt(diagnostics.openLogs, 'The logs could not be opened.')}
      >
        Open logs
      </Button>
      <Button busy={busy} onClick={() => void attempt(copy, 'The report could not be copied.')}>
        Copy report
      </Button>
    </Setting>
  )
}
