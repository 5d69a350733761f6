import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { ConfirmDialog } from '../../components/ConfirmDialog.tsx'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { Section } from '../../components/Section.tsx'
import { useWorkspaceActions } from '../../data/workspaces.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { type ActiveWorkspace, useWorkspace } from '../../lib/workspace.tsx'

export function DeleteWorkspace() {
  const workspace = useWorkspace()
  const [asked, setAsked] = useState<ActiveWorkspace | null>(null)
  const [error, setError] = useState<string | null>(null)
  const { remove, removing } = useWorkspaceActions()

  async function confirm(slug: string) {
    setError(null)
    try {
      // The guard leads on from here, to another workspace or to a new one.
      await remove(slug)
    } catch (cause) {
      setError(failureMessage(cause, 'The workspace could not be deleted.'))
    }
  }
  if (!workspace) return null
  return (
    <Section label="This workspace">
      <SettingList>
        <Setting label={workspace.workspaceName} note="Its work, documents and agents go with it.">
          <Button onClick={() => setAsked(workspace)}>Delete workspace</Button>
        </Setting>
      </SettingList>
      {asked && (
        <ConfirmDialog
          title={`Delete ${asked.workspaceName}?`}
          description="Everything that Quorvane keeps for this company is deleted for good, and its running agents stop. Code and designs on your devices stay where they are."
          confirmWord="delete"
          confirmLabel="Delete workspace"
          busy={removing}
          error={error}
          onConfirm={() => confirm(asked.workspaceSlug)}
          onClose={() => {
            setAsked(null)
            setError(null)
          }}
        />
      )}
    </Section>
  )
}
