import { AD_CALLS_TO_ACTION, type AdCallToAction } from '@quorvane/operating-contracts'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { LinkField, TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { Empty, ReadState } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { useMediaLibrary } from '../../../data/social.data.ts'
import { mediaSrc } from '../../../lib/media-files.ts'
import type { AdComposerState } from './ad-composer.ts'
import styles from './ads.module.css'

const BUTTONS = Object.entries(AD_CALLS_TO_ACTION).map(([value, label]) => ({ value, label }))
const SHOWABLE = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']

/** What people see of a new ad. */
export function AdCreativeFields({ form, edit }: AdComposerState) {
  const { assets, ...library } = useMediaLibrary()
  const images = assets.filter(({ mimeType }) => SHOWABLE.includes(mimeType))
  return (
    <>
      <TextField
        label="Headline"
        placeholder="Headline"
        maxLength={80}
        value={form.headline}
        onChange={event => edit({ headline: event.target.value })}
      />
      <TextArea
        label="Ad text"
        placeholder="Text"
        rows={4}
        maxLength={600}
        value={form.body}
        onChange={event => edit({ body: event.target.value })}
      />
      <LinkField
        label="Link"
        placeholder="https://"
        value={form.linkUrl}
        onChange={linkUrl => edit({ linkUrl })}
      />
      <SelectField
        label="Button"
        value={form.callToAction}
        options={BUTTONS}
        onChange={button => edit({ callToAction: button as AdCallToAction })}
      />
      <Section label="Image">
        <ReadState
          {...library}
          empty={
            images.length === 0 && (
              <Empty>
                The company has no images yet. One that you attach to a conversation appears here.
              </Empty>
            )
          }
        >
          <div className={styles.images}>
            {images.map(({ id, title }) => (
              <button
                key={id}
                type="button"
                aria-label={title}
                title={title}
                aria-pressed={form.mediaId === id}
                onClick={() => edit({ mediaId: form.mediaId === id ? null : id })}
              >
                <img src={mediaSrc(id)} alt="" loading="lazy" />
              </button>
            ))}
          </div>
        </ReadState>
      </Section>
    </>
  )
}
