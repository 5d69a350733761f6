import { useState } from 'react'
import { Button } from '../components/Button.tsx'
import { ConfirmDialog } from '../components/ConfirmDialog.tsx'
import { FormDialog } from '../components/FormDialog.tsx'
import { CheckField, RadioField } from '../components/fields/choices.tsx'
import { DocumentField } from '../components/fields/DocumentField.tsx'
import { Field } from '../components/fields/Field.tsx'
import { MoneyField } from '../components/fields/MoneyField.tsx'
import { SelectField } from '../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../components/fields/TextField.tsx'
import { Section } from '../components/Section.tsx'
import styles from './KitPage.module.css'

const PLACES = [
  { value: 'here', label: 'This company' },
  { value: 'all', label: 'All your companies', hint: 'A copy saved for one company stays as it is.' },
]

export function Forms() {
  const [place, setPlace] = useState('here')
  const [agreed, setAgreed] = useState(true)
  const [cents, setCents] = useState<number | null>(125000)
  const [page, setPage] = useState('The harbour master sees **every late boat** before it calls.')
  return (
    <>
      <Section label="Fields">
        <div className={styles.fields}>
          <TextField label="Name" placeholder="Untitled" hint="Shown to everyone in the workspace." />
          <TextField label="E-mail" defaultValue="ada@" error="Enter a valid e-mail." />
          <TextField label="Disabled" value="Fixed" disabled readOnly />
          <TextField label="First day" type="date" defaultValue="2026-03-03" />
          <SelectField label="Scope" value={place} onChange={setPlace} options={PLACES} />
          <Field label="Monthly ceiling">
            {control => (
              <MoneyField
                {...control}
                ariaLabel="Monthly ceiling"
                currency="USD"
                valueCents={cents}
                onChange={setCents}
              />
            )}
          </Field>
          <TextArea label="Outcome" defaultValue="A skipper finds a berth in one minute." />
          <DocumentField label="Requirements" value={page} onChange={setPage} />
          <RadioField label="Applies to" options={PLACES} value={place} onChange={setPlace} />
          <div>
            <CheckField label="Tell me when it is done" checked={agreed} onChange={setAgreed} />
            <CheckField label="Archive afterwards" checked={!agreed} onChange={next => setAgreed(!next)} />
            <CheckField label="Locked" checked disabled onChange={setAgreed} />
          </div>
        </div>
      </Section>
      <Dialogs />
    </>
  )
}

function Dialogs() {
  const [asking, setAsking] = useState<'plain' | 'word' | 'busy' | 'form' | null>(null)
  const [name, setName] = useState('')
  const close = () => setAsking(null)
  return (
    <Section label="Dialogs">
      <div className={styles.row}>
        <Button onClick={() => setAsking('plain')}>Ask</Button>
        <Button onClick={() => setAsking('word')}>Ask for a word</Button>
        <Button onClick={() => setAsking('busy')}>Ask while busy</Button>
        <Button onClick={() => setAsking('form')}>Form</Button>
      </div>
      {asking === 'form' ? (
        <FormDialog
          title="New audience"
          submitLabel="Create audience"
          incomplete={!name.trim()}
          changed={name !== ''}
          onSubmit={close}
          onClose={close}
        >
          <TextField label="Name" value={name} onChange={event => setName(event.target.value)} />
        </FormDialog>
      ) : (
        asking && (
          <ConfirmDialog
            title="Delete this workspace?"
            description="Its 14 initiatives, 52 documents and every recorded decision are removed. This can’t be undone."
            confirmWord={asking === 'word' ? 'delete' : undefined}
            confirmLabel="Delete workspace"
            busy={asking === 'busy'}
            error={asking === 'busy' ? 'The last try was refused.' : null}
            onConfirm={close}
            onClose={close}
          />
        )
      )}
    </Section>
  )
}
