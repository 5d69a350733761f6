import { Button } from '../../components/Button.tsx'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Section } from '../../components/Section.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Switch } from '../../components/Switch.tsx'
import { useAccountTimezone } from '../../data/account.data.ts'
import { useSurfaceCounts } from '../../data/usage.data.ts'
import { useAttempt } from '../../lib/attempt.ts'
import { authClient } from '../../lib/auth-client.ts'
import { useBannerFailure, useBannersEnabled } from '../../lib/banners.ts'
import { type ColorChoice, useColorChoice } from '../../lib/color-mode.ts'
import { deviceZone, formatTime, otherClock, placeOf } from '../../lib/dates.ts'
import { desktopBridge } from '../../lib/desktop.ts'
import { OPTIONAL_STUDIOS, railShown, useRailChoices } from '../../lib/rail-choices.ts'
import { useSignOut } from '../../lib/sign-out.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { DesktopSettings } from './DesktopSettings.tsx'
import styles from './Settings.module.css'

const MODES: { value: ColorChoice; label: string }[] = [
  { value: 'system', label: 'As the system' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
]

export function SettingsGeneral() {
  return (
    <div className={styles.general}>
      <PageTitle title="General" />
      <ThisDevice />
      <Clock />
      <RailStudios />
      <DesktopSettings />
      <Account />
    </div>
  )
}

function ThisDevice() {
  const { choice, setChoice } = useColorChoice()
  const [banners, setBanners] = useBannersEnabled()
  const { failure, openSettings } = useBannerFailure()
  return (
    <Section label="This device">
      <SettingList>
        <Setting label="Appearance">
          <StudioSelect
            value={choice}
            onChange={value => setChoice(value as ColorChoice)}
            options={MODES}
            ariaLabel="Appearance"
          />
        </Setting>
        {desktopBridge() && (
          <Setting label="System notifications" failure={failure}>
            {failure && (
              <Button variant="quiet" onClick={openSettings}>
                Open system settings
              </Button>
            )}
            <Switch checked={banners} onChange={setBanners} ariaLabel="System notifications" />
          </Setting>
        )}
      </SettingList>
    </Section>
  )
}

const ZONES = ['UTC', ...Intl.supportedValuesOf('timeZone')]

function Clock() {
  const { timezone, loading, error, saving, save } = useAccountTimezone()
  const { failure, attempt } = useAttempt()
  const zone = timezone ?? deviceZone()
  const clock = otherClock(zone)
  const options = [...new Set([...ZONES, zone])]
    .map(value => ({
      value,
      label: placeOf(value),
      hint: `${value.split('/')[0]}, ${formatTime(Date.now(), value)}`,
    }))
    .sort((one, other) => one.label.localeCompare(other.label))
  return (
    <Section label="Time">
      <SettingList>
        <Setting
          label="Time zone"
          note={`Schedules, briefs and daily budgets follow it.${clock && ` This device shows ${placeOf(deviceZone())} time.`}`}
          failure={failure ?? error}
        >
          <StudioSelect
            ariaLabel="Time zone"
            value={loading ? '' : zone}
            placeholder="Loading…"
            disabled={loading || saving}
            options={options}
            onChange={next => attempt(() => save(next), 'The time zone could not be saved.')}
          />
        </Setting>
      </SettingList>
    </Section>
  )
}

function RailStudios() {
  const workspace = useWorkspace()
  const [choices, setChoice] = useRailChoices(workspace?.workspaceId)
  const shown = railShown(choices, useSurfaceCounts())
  return (
    <Section label="Studios in the sidebar">
      <SettingList>
        {OPTIONAL_STUDIOS.map(({ to, label }) => (
          <Setting key={to} label={label}>
            <Switch checked={shown[to]} onChange={next => setChoice(to, next)} ariaLabel={label} />
          </Setting>
        ))}
      </SettingList>
    </Section>
  )
}

function Account() {
  const user = authClient.useSession().data?.user
  const { signOut, leaving, failure } = useSignOut()
  return (
    <Section label="Account">
      <SettingList>
        <Setting label={user?.name || 'Signed in'} note={user?.email} failure={failure}>
          <Button onClick={signOut} busy={leaving}>
            Sign out
          </Button>
        </Setting>
      </SettingList>
    </Section>
  )
}
