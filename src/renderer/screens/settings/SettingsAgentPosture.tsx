import { LinkButton } from '../../components/Button.tsx'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useScheduleZone } from '../../data/account.data.ts'
import { useAutomations } from '../../data/automations.data.ts'
import { builtInPurpose, isOn, whenItWorks } from '../../data/automations.model.ts'
import { ModelKey } from './ModelKey.tsx'
import { PostureChoices } from './PostureChoices.tsx'
import styles from './Settings.module.css'

/** How agents are to work here, and the ones that every company has. */
export const SettingsAgentPosture = () => (
  <div className={styles.general}>
    <PageTitle title="Agents" />
    <PostureChoices />
    <BuiltInAgents />
    <ModelKey />
  </div>
)

function BuiltInAgents() {
  const { data, ...state } = useAutomations()
  const zone = useScheduleZone()
  const agents = (data?.automations ?? []).flatMap(agent => {
    const purpose = builtInPurpose(agent.config)
    return purpose ? { ...agent, purpose } : []
  })
  return (
    <Section label="Built-in agents">
      <ReadState {...state} empty={agents.length === 0 && 'This company has no built-in agents.'}>
        <SettingList>
          {agents.map(agent => (
            <Setting
              key={agent.id}
              label={agent.purpose}
              note={isOn(agent) ? whenItWorks(agent.config, zone) : 'Paused'}
            >
              <LinkButton to={`/automations/${agent.id}`}>Instructions</LinkButton>
            </Setting>
          ))}
        </SettingList>
      </ReadState>
    </Section>
  )
}
