import { Button } from '../../components/Button.tsx'
import { TextArea } from '../../components/fields/TextField.tsx'
import { Section } from '../../components/Section.tsx'
import { useComposerDraft } from '../../conversation/drafts/composer-draft.ts'
import { useLeadOnFromGone } from '../../lib/scope.ts'
import { profileOf, QUESTIONS } from './company-words.ts'
import { useFinishSetup } from './finish-setup.ts'
import { useCorrection, useOwnWords } from './own-words.ts'
import styles from './setup.module.css'

interface Props {
  alone?: boolean
  /** What an agent wrote down of the company while the founder did. */
  documentId?: string
}

/** Setup without an agent, or what the founder says beside it. */
export function ByHand({ alone = false, documentId }: Props) {
  const own = useOwnWords()
  const words = own.value ?? {}
  const label = documentId ? 'What you wrote yourself' : 'Or say it in your own words'
  return (
    <Section label={alone ? 'Say it in your own words' : label}>
      <div className={styles.form}>
        {QUESTIONS.map(({ id, label, ...question }, at) => (
          <TextArea
            key={id}
            label={label}
            autoFocus={alone && at === 0}
            hint={'hint' in question ? question.hint : undefined}
            value={words[id] ?? ''}
            onChange={event => own.write({ ...words, [id]: event.target.value })}
          />
        ))}
        {documentId ? <AddToDocument id={documentId} /> : <Finish alone={alone} />}
      </div>
    </Section>
  )
}

/** What matters next is what the first initiative begins with. */
function Finish({ alone }: { alone: boolean }) {
  const leadOn = useLeadOnFromGone()
  const { finish, finishing, error } = useFinishSetup()
  const objective = useComposerDraft('new-initiative', 'new')
  const own = useOwnWords()
  const words = own.value ?? {}

  async function end() {
    const goOn = leadOn()
    if (!(await finish(profileOf(words)))) return
    own.clear()
    if (words.next?.trim() && !objective.value) objective.setValue(words.next.trim())
    goOn('/initiatives/new')
  }

  return (
    <>
      <div className={styles.action}>
        <Button
          variant={alone ? 'primary' : 'secondary'}
          disabled={!words.offer?.trim()}
          busy={finishing}
          busyLabel="Saving…"
          onClick={end}
        >
          Finish setup
        </Button>
        <span>You can change all of this later in the Library.</span>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </>
  )
}

function AddToDocument({ id }: { id: string }) {
  const { saveAll, saving, read } = useCorrection(id)
  return (
    <div className={styles.action}>
      <Button disabled={read.loading} busy={saving} busyLabel="Saving…" onClick={saveAll}>
        Add to the document
      </Button>
      <span>An agent wrote the document meanwhile.</span>
    </div>
  )
}
