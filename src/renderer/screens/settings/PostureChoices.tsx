import {
  COMPACTION_SIZES,
  chosen,
  compactionSize,
  POSTURE_QUESTIONS,
  type Posture,
  postureSchema,
} from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Link } from 'react-router'
import { Setting, SettingList } from '../../components/layout/SettingList.tsx'
import { Failed, ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Switch } from '../../components/Switch.tsx'
import { useOperatingDocuments, useSaveOperatingDocument } from '../../data/operating-documents.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import styles from './Settings.module.css'

const UNSAID = { value: '', label: 'Not said' }

/** Each choice is saved as it is made, and told to agents from their next turn on. */
export function PostureChoices() {
  const { documents, posture: stored, ...state } = useOperatingDocuments()
  const { save } = useSaveOperatingDocument('posture')
  /** The latest choices, until they are read back. */
  const [latest, setLatest] = useState<Posture | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const posture = latest ?? postureSchema.parse(stored ?? {})

  async function choose(part: Partial<Posture>) {
    const next = { ...posture, ...part } as Posture
    setLatest(next)
    setFailure(null)
    try {
      await save({
        scope: 'workspace',
        content: JSON.stringify(next),
        reason: 'Edited in Settings',
      })
    } catch (cause) {
      setFailure(failureMessage(cause, 'This choice could not be saved.'))
    }
    setLatest(now => (now === next ? null : now))
  }

  const skills = documents.filter(({ kind, archived }) => kind === 'skill' && !archived)
  return (
    <>
      <Section label="How they weigh things">
        <ReadState {...state} empty={documents.length === 0 && 'There is nothing to choose yet.'}>
          <SettingList>
            {POSTURE_QUESTIONS.map(question => (
              <Setting key={question.id} label={question.label} note={question.note}>
                <StudioSelect
                  ariaLabel={question.label}
                  value={chosen(posture, question)?.value ?? ''}
                  options={[UNSAID, ...question.choices.map(({ value, label }) => ({ value, label }))]}
                  onChange={value => choose({ [question.id]: value || undefined })}
                />
              </Setting>
            ))}
            <Setting
              label="Memory of a conversation"
              note="When it is full, the agent sums up what came before. A long one uses up more of your plan."
            >
              <StudioSelect
                ariaLabel="Memory of a conversation"
                value={compactionSize(posture).value}
                options={COMPACTION_SIZES.map(({ value, label }) => ({ value, label }))}
                onChange={value => choose({ compactionSize: value })}
              />
            </Setting>
          </SettingList>
          {failure && <Failed error={failure} />}
        </ReadState>
      </Section>
      {skills.length > 0 && (
        <Section label="Skills they are given">
          <SettingList>
            {skills.map(({ slug, title }) => (
              <Setting
                key={slug}
                label={
                  <Link to={`/company?operating=${slug}`} className={styles.link}>
                    {title}
                  </Link>
                }
              >
                <Switch
                  ariaLabel={title}
                  checked={!posture.skillsOff.includes(slug)}
                  onChange={isOn =>
                    choose({
                      skillsOff: isOn
                        ? posture.skillsOff.filter(off => off !== slug)
                        : [...posture.skillsOff, slug],
                    })
                  }
                />
              </Setting>
            ))}
          </SettingList>
        </Section>
      )}
    </>
  )
}
