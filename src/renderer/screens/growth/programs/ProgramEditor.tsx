import type { ContentFormat } from '@quorvane/api-server'
import { isPublishable, isSocialPlatform, socialPlatformName } from '@quorvane/operating-contracts'
import { type FormEvent, useRef, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { RevisionConflict } from '../../../components/RevisionConflict.tsx'
import { compared } from '../../../data/drafts/compared.ts'
import { describeSchedule } from '../../../data/schedule.model.ts'
import { useSocialAccounts } from '../../../data/social.data.ts'
import { InitiativeSelect } from '../../initiatives/embed.ts'
import type { ProgramEditing, ProgramForm } from './program-form.ts'
import styles from './programs.module.css'

interface ProgramEditorProps {
  formats: ContentFormat[]
  editor: ProgramEditing
  /** Nothing was saved of it yet; "next" after one that just was. */
  isNew?: boolean | 'next'
  onSaved?(id: string): void
}

/** What a series is about, for whom, how often, and where it goes. */
export function ProgramEditor({ formats, editor, isNew = false, onSaved }: ProgramEditorProps) {
  const { document, newer, saving, error } = editor
  const [isSaved, setIsSaved] = useState(isNew === 'next')
  // Until the empty form stands in its place, a quick second press still reaches this one.
  const isMade = useRef(false)
  const change = (fields: Partial<ProgramForm>) => {
    setIsSaved(false)
    editor.change(fields)
  }
  const text = (name: 'title' | 'audience' | 'offer' | 'objective' | 'topics' | 'measurementQuestion') => ({
    required: true,
    value: document[name],
    onChange: ({ target }: { target: { value: string } }) => change({ [name]: target.value }),
  })
  async function submit(event: FormEvent) {
    event.preventDefault()
    if (isMade.current) return
    setIsSaved(false)
    const saved = document.formatIds.length ? await editor.save() : null
    if (!saved) return
    isMade.current = Boolean(isNew)
    setIsSaved(true)
    onSaved?.(saved.id)
  }
  const title = isNew ? 'New content program' : 'Edit program'
  return (
    <form aria-label={title} className={styles.form} onSubmit={event => void submit(event)}>
      <header>
        <h2>{title}</h2>
        <p>Choose a repeatable format, then list the topics to produce in order.</p>
      </header>
      {newer && (
        <RevisionConflict
          {...compared(newer, id => formats.find(one => one.id === id)?.document.title)}
          busy={saving}
          onKeepMine={editor.keepMine}
          onTakeTheirs={editor.takeLatest}
        >
          This program changed while you were editing. Your changes are still here.
        </RevisionConflict>
      )}
      <TextField
        label="Program name"
        placeholder="Weekly product demos"
        maxLength={160}
        autoFocus={isNew === 'next'}
        {...text('title')}
      />
      <SelectField
        label="Format"
        placeholder="Choose a format"
        value={document.formatIds[0] ?? ''}
        options={formats
          .filter(format => !format.document.archived)
          .map(({ id, document: { title } }) => ({ value: id, label: title }))}
        onChange={formatId => change({ formatIds: [formatId] })}
      />
      <TextField label="Audience" placeholder="Who should watch?" {...text('audience')} />
      <TextField label="Offer or call to action" placeholder="What should they do next?" {...text('offer')} />
      <TextField label="Objective" placeholder="What should the video explain?" {...text('objective')} />
      {document.filmed !== undefined && (
        <TextArea
          label="Filmed already, one per line"
          value={document.filmed}
          onChange={({ target }) => change({ filmed: target.value })}
        />
      )}
      <TextArea
        label="Topics, one per line"
        hint={document.filmed && 'After the last one, those that were filmed come again.'}
        rows={4}
        {...text('topics')}
        required={!document.filmed?.trim()}
      />
      <TextField
        label="Cadence (five-field cron)"
        required
        hint={describeSchedule(document.cronExpression)}
        value={document.cronExpression}
        onChange={({ target }) => change({ cronExpression: target.value })}
      />
      <TextField
        label="Measurement question"
        placeholder="What will tell us this format worked?"
        {...text('measurementQuestion')}
      />
      <Destination editor={editor} onChange={destinations => change({ destinations })} />
      <InitiativeSelect
        missionId={document.missionId ?? null}
        onChange={missionId => change({ missionId })}
      />
      {error && <Failed error={error} />}
      <footer>
        {isSaved && !editor.isDirty && <span role="status">Draft saved.</span>}
        <Button type="submit" disabled={!document.formatIds.length} busy={saving} busyLabel="Saving…">
          {isNew ? 'Save draft program' : 'Save changes'}
        </Button>
      </footer>
    </form>
  )
}

const LATER = 'choose-later'

function Destination({
  editor: { document, record },
  onChange,
}: {
  editor: ProgramEditing
  onChange(destinations: ProgramForm['destinations']): void
}) {
  const { state } = useSocialAccounts()
  const accounts = (state?.accounts ?? []).filter(
    account => state?.selectedIds.includes(account.id) && isPublishable(account),
  )
  function choose(accountId: string) {
    const known = record?.document.destinations ?? []
    // Where it goes to several, keeping the first keeps them all.
    if (known[0]?.accountId === accountId) return onChange(known)
    const account = accounts.find(({ id }) => id === accountId)
    const connectionId = state?.connectionId
    onChange(
      account && connectionId && isSocialPlatform(account.platform)
        ? [{ connectionId, accountId, platform: account.platform }]
        : [],
    )
  }
  return (
    <SelectField
      label="Publishing account (optional for a draft)"
      placeholder="Choose later"
      value={document.destinations[0]?.accountId ?? LATER}
      options={[
        { value: LATER, label: 'Choose later' },
        ...accounts.map(({ id, label, platform }) => ({
          value: id,
          label: `${label} · ${socialPlatformName(platform)}`,
        })),
      ]}
      onChange={choose}
    />
  )
}
