import { WorkingFolderSelect } from '../../conversation/start/WorkingFolderSelect.tsx'
import type { BuildDetail } from '../../data/builds.model.ts'
import { useWorkspaceSettings } from '../../data/workspace-settings.data.ts'
import styles from './Build.module.css'
import type { BuildRoomState } from './build-room.ts'

/** The way on for a Build whose working folder is gone: choose another one, then send again. */
export function OtherFolder({ room, session }: { room: BuildRoomState; session: BuildDetail }) {
  const settings = useWorkspaceSettings()
  return (
    <div className={styles.otherFolder}>
      <span>Work in</span>
      <WorkingFolderSelect
        value={session.workingDirectory ?? ''}
        folders={settings.data?.workingDirectories ?? []}
        onChange={room.chooseFolder}
        onBrowse={() => room.chooseFolder(room.pickFolder())}
      />
    </div>
  )
}
