import { useNavigate } from 'react-router'
import { SessionComposer } from '../../conversation/start/SessionComposer.tsx'
import { useBuildActions } from '../../data/builds.data.ts'
import { useWorkspaceSettings } from '../../data/workspace-settings.data.ts'

export function StartForm() {
  const navigate = useNavigate()
  const { data: settings } = useWorkspaceSettings()
  const { start, starting, pickDirectory } = useBuildActions()
  return (
    <SessionComposer
      kind="build"
      workingDirectories={settings?.workingDirectories ?? []}
      onPickDirectory={pickDirectory}
      starting={starting}
      onStart={async ({ objective, effort: _, ...selection }, isCurrent) => {
        const sessionId = await start(objective, selection)
        if (!sessionId) throw new Error('Select a workspace before starting a build.')
        if (isCurrent()) navigate(`/build/${sessionId}`)
      }}
    />
  )
}
