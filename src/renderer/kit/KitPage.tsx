import { Archive, Bell, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../components/Button.tsx'
import { Chip } from '../components/Chip.tsx'
import { ColorModeToggle } from '../components/ColorModeToggle.tsx'
import { Exception } from '../components/Exception.tsx'
import { ExpandableImage } from '../components/ExpandableImage.tsx'
import { PageTitle } from '../components/PageTitle.tsx'
import { ProductMark } from '../components/ProductMark.tsx'
import { Section } from '../components/Section.tsx'
import { StudioSelect } from '../components/StudioSelect.tsx'
import { Switch } from '../components/Switch.tsx'
import { WorkspaceLogo } from '../components/WorkspaceLogo.tsx'
import { TONES } from '../lib/tone.ts'
import { Collections } from './Collections.tsx'
import { Forms } from './Forms.tsx'
import styles from './KitPage.module.css'
import { Shapes } from './Shapes.tsx'
import { States } from './States.tsx'
import { Talk } from './Talk.tsx'
import { WrittenTexts } from './WrittenTexts.tsx'

const OPTIONS = [
  { value: 'week', label: 'Every week', hint: 'Mondays at 9:00 AM' },
  { value: 'day', label: 'Every day' },
  { value: 'never', label: 'Never', disabled: true },
]
const PICTURE =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="240" height="120"%3E%3Crect width="240" height="120" fill="%23b8c4a8"/%3E%3Ccircle cx="170" cy="50" r="26" fill="%23f3f1ec"/%3E%3C/svg%3E'

const MODES = ['light', 'dark'] as const
/** `/kit.html?mode=dark` gives one mode the whole width. */
const ONLY = new URLSearchParams(window.location.search).get('mode')

export function KitPage() {
  return (
    <div className={styles.page}>
      {MODES.filter(mode => !ONLY || mode === ONLY).map(mode => (
        <div key={mode} className={styles.mode} style={{ colorScheme: mode }}>
          <Sheet />
        </div>
      ))}
    </div>
  )
}

function Sheet() {
  const [on, setOn] = useState(true)
  const [choice, setChoice] = useState('week')
  const [mode, setMode] = useState<'light' | 'dark'>('light')
  return (
    <main className={styles.sheet}>
      <PageTitle
        title="Initiatives"
        sub="3 in motion"
        right={
          <Button variant="primary">
            <Plus aria-hidden="true" />
            New Initiative
          </Button>
        }
      />
      <Section label="Marks">
        <div className={styles.row}>
          {[16, 20, 32, 64].map(size => (
            <ProductMark key={size} size={size} />
          ))}
          <WorkspaceLogo name="Tidewater" src={null} size={22} />
          <WorkspaceLogo name="Tidewater" src={PICTURE} size={32} />
        </div>
      </Section>
      <Section label="Buttons" right={<Button size="small">Small</Button>}>
        {(['primary', 'secondary', 'quiet', 'danger'] as const).map(variant => (
          <div key={variant} className={styles.row}>
            <Button variant={variant}>Approve</Button>
            <Button variant={variant} disabled>
              Disabled
            </Button>
            <Button variant={variant} busy busyLabel="Working…">
              Save
            </Button>
            <Button variant={variant} size="large">
              Large
            </Button>
          </div>
        ))}
        <div className={styles.row}>
          <IconButton label="Notifications">
            <Bell />
          </IconButton>
          <IconButton label="Archive" aria-pressed="true">
            <Archive />
          </IconButton>
          <IconButton label="Delete" disabled>
            <Trash2 />
          </IconButton>
        </div>
      </Section>
      <Section label="Status">
        <div className={styles.row}>
          {TONES.map(tone => (
            <Chip key={tone} tone={tone}>
              {{ ok: 'Done', amb: 'Waiting', crit: 'Failed', mut: 'Draft', dim: 'Archived' }[tone]}
            </Chip>
          ))}
          <Chip fill>4 to decide</Chip>
        </div>
        <Exception>Live updates disconnected.</Exception>
      </Section>
      <Section label="Choices">
        <div className={styles.row}>
          <Switch checked={on} onChange={setOn} ariaLabel="Banners" />
          <Switch checked={!on} onChange={next => setOn(!next)} ariaLabel="Opposite" />
          <Switch checked disabled onChange={setOn} ariaLabel="Disabled" />
          <StudioSelect value={choice} onChange={setChoice} options={OPTIONS} ariaLabel="How often" />
          <StudioSelect value="none" onChange={setChoice} options={OPTIONS} ariaLabel="Nothing chosen" />
          <StudioSelect value={choice} onChange={setChoice} options={OPTIONS} size="chip" ariaLabel="Chip" />
          <StudioSelect value={choice} onChange={setChoice} options={OPTIONS} disabled ariaLabel="Off" />
          <ColorModeToggle mode={mode} onChange={setMode} />
          <ColorModeToggle mode={mode} onChange={setMode} disabled />
        </div>
      </Section>
      <Section label="Images">
        <ExpandableImage src={PICTURE} alt="A hill at noon" height={60} />
      </Section>
      <Forms />
      <Collections />
      <Shapes />
      <States />
      <Talk />
      <WrittenTexts />
    </main>
  )
}
