import type { AutomationRecord } from '@quorvane/api-server'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { Switch } from '../../components/Switch.tsx'
import { useScheduleZone } from '../../data/account.data.ts'
import { useAutomations } from '../../data/automations.data.ts'
import { builtInPurpose, isOn, whenItWorks } from '../../data/automations.model.ts'
import { useAttempt } from '../../lib/attempt.ts'

/** The agents that every company begins with, each with its switch. */
export function StandardAgents() {
  const { data, setEnabled, ...state } = useAutomations()
  const agents = data?.automations.filter(({ config }) => builtInPurpose(config)) ?? []
  if (data && agents.length === 0) return null
  return (
    <Section label="Agents that work by themselves">
      <ReadState {...state} empty={false}>
        <SettingList>
          {agents.map(agent => (
            <Agent key={agent.id} agent={agent} setEnabled={setEnabled} />
          ))}
        </SettingList>
      </ReadState>
    </Section>
  )
}

function Agent({
  agent,
  setEnabled,
}: { agent: AutomationRecord } & Pick<ReturnType<typeof useAutomations>, 'setEnabled'>) {
  const zone = useScheduleZone()
  const { busy, failure, attempt } = useAttempt()
  const purpose = builtInPurpose(agent.config) ?? ''
  return (
    <Setting label={purpose} note={whenItWorks(agent.config, zone)} failure={failure}>
      <Switch
        ariaLabel={purpose}
        checked={isOn(agent)}
        disabled={busy}
        onChange={next => attempt(() => setEnabled(agent.id, next), 'This choice could not be saved.')}
      />
    </Setting>
  )
}
