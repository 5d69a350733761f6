import { isDiscussion } from '@quorvane/operating-contracts'
import { CircleAlert, CircleX, PanelRight } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { Menu, MenuItem } from '../../../components/Menu.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { WorkingFolderSelect } from '../../../conversation/start/WorkingFolderSelect.tsx'
import { WorkingPill } from '../../../conversation/status/Working.tsx'
import { useWorkspaceSettings } from '../../../data/workspace-settings.data.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { CompanyDocumentLink } from '../discussions/CompanyDocumentLink.tsx'
import type { Confirmed } from './Confirmation.tsx'
import { useComposing, useInRoom } from './in-room.ts'
import styles from './room.module.css'
import { isIntake } from './surface.ts'

export interface RoomBarProps {
  /** How many things wait for the founder. */
  count: number
  attentionOpen: boolean
  detailsOpen: boolean
  onAttention(): void
  onDetails(): void
  onResolve(): void
  onConfirm(what: Confirmed): void
}

export function RoomBar(props: RoomBarProps) {
  const { count, attentionOpen, detailsOpen, onAttention, onDetails, onConfirm } = props
  const { mission } = useInRoom()
  const { stop, readError, reread } = useComposing()
  const inDiscussion = isDiscussion(mission.surface)
  return (
    <>
      <TopBar
        back={
          inDiscussion
            ? { to: '/company/discussions', label: 'Back to discussions' }
            : { to: '/initiatives', label: 'Back to initiatives' }
        }
        title={mission.title}
        right={
          <>
            {inDiscussion && <CompanyDocumentLink />}
            {isIntake(mission) && <Button onClick={() => onConfirm('restart')}>Restart intake</Button>}
            {!inDiscussion && <WorkingFolder />}
            {!inDiscussion && !mission.closed && (
              <Menu
                trigger={
                  <IconButton label="Close initiative" data-tooltip="Close initiative">
                    <CircleX aria-hidden="true" />
                  </IconButton>
                }
              >
                <MenuItem onSelect={props.onResolve}>Resolve…</MenuItem>
                <MenuItem danger onSelect={() => onConfirm('abandon')}>
                  Abandon…
                </MenuItem>
              </Menu>
            )}
            <IconButton
              label="Details"
              data-tooltip="Details"
              aria-expanded={detailsOpen}
              aria-controls={detailsOpen ? 'initiative-details' : undefined}
              onClick={onDetails}
            >
              <PanelRight aria-hidden="true" />
            </IconButton>
          </>
        }
      >
        {mission.runStatus === 'Running' && <WorkingPill since={mission.lastActivityAt} onStop={stop} />}
        {!inDiscussion && <Chip>{mission.standing}</Chip>}
        {(count > 0 || attentionOpen) && (
          <button
            type="button"
            aria-pressed={attentionOpen}
            aria-controls={detailsOpen ? 'initiative-details' : undefined}
            onClick={onAttention}
            className={styles.attention}
          >
            <CircleAlert size={13} aria-hidden="true" />
            {count} need attention
          </button>
        )}
        {mission.awaitingFounder && <span className={styles.waiting}>Waiting for you</span>}
      </TopBar>
      {/* What was read stays, and so do the words and files in the composer. */}
      {readError && <Failed error={readError} retry={reread} />}
    </>
  )
}

function WorkingFolder() {
  const { mission, actions } = useInRoom()
  const settings = useWorkspaceSettings()
  const [error, setError] = useState<string | null>(null)
  async function choose(chosen: string | Promise<string | null | undefined>) {
    setError(null)
    try {
      const path = await chosen
      if (path) await actions.setWorkingFolder(mission.id, path)
    } catch (cause) {
      setError(failureMessage(cause, String(cause)))
    }
  }
  return (
    <>
      {error && (
        <span role="alert" className={styles.error}>
          {error}
        </span>
      )}
      <WorkingFolderSelect
        value={mission.workingDirectory ?? ''}
        folders={settings.data?.workingDirectories ?? []}
        onChange={choose}
        onBrowse={() => choose(actions.pickDirectory())}
      />
    </>
  )
}
