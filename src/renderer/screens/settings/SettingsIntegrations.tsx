import { PageTitle } from '../../components/PageTitle.tsx'
import { Integrations } from './integrations/Integrations.tsx'
import styles from './Settings.module.css'

export const SettingsIntegrations = () => (
  <div className={styles.general}>
    <PageTitle title="Integrations" />
    <Integrations route="/settings/integrations" />
  </div>
)
