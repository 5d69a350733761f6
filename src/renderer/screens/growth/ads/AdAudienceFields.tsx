import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { Section } from '../../../components/Section.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import type { AdComposerState } from './ad-composer.ts'
import { AD_AGES } from './ad-form.ts'
import styles from './ads.module.css'

const AGES = AD_AGES.map(age => ({ value: String(age), label: String(age) }))

/** Whom the ad is shown to. */
export function AdAudienceFields({ mode, form, edit, adAccount }: AdComposerState) {
  const saved = mode === 'launch' ? (adAccount?.audiences ?? []) : []
  return (
    <Section
      label="Audience"
      right={
        saved.length > 0 && (
          <Tabs
            label="Audience"
            look="switch"
            value={form.audienceId ? 'saved' : 'reach'}
            tabs={[
              { value: 'reach', label: 'Countries and ages' },
              { value: 'saved', label: 'Saved audience' },
            ]}
            onChange={kind => edit({ audienceId: kind === 'saved' ? saved[0]!.id : null })}
          />
        )
      }
    >
      {mode === 'launch' && form.audienceId ? (
        <SelectField
          label="Saved audience"
          value={form.audienceId}
          options={saved.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={audienceId => edit({ audienceId })}
        />
      ) : (
        <div className={styles.ages}>
          <TextField
            label="Countries"
            placeholder="US, CA"
            value={form.countries}
            onChange={event => edit({ countries: event.target.value })}
          />
          <SelectField
            label="Youngest age"
            value={String(form.ageMin)}
            options={AGES}
            onChange={age => edit({ ageMin: Number(age) })}
          />
          <SelectField
            label="Oldest age"
            value={String(form.ageMax)}
            options={AGES}
            onChange={age => edit({ ageMax: Number(age) })}
          />
        </div>
      )}
    </Section>
  )
}
