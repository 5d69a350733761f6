import { PageTitle } from '../../components/PageTitle.tsx'
import { DeviceCodebases } from './folders/DeviceCodebases.tsx'
import { WorkingFolders } from './folders/WorkingFolders.tsx'
import styles from './Settings.module.css'

export function SettingsCodebases() {
  return (
    <div className={styles.general}>
      <PageTitle title="Working folders" />
      <WorkingFolders />
      <DeviceCodebases />
    </div>
  )
}
