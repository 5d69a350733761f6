import type { FormEvent } from 'react'
import { Button } from '../../components/Button.tsx'
import { TextArea } from '../../components/fields/TextField.tsx'
import { Section } from '../../components/Section.tsx'
import { useComposerDraft } from '../../conversation/drafts/composer-draft.ts'
import { ownDrafts, useOwnDraft } from '../../data/drafts/own-drafts.ts'
import { useLeadOnFromGone } from '../../lib/scope.ts'
import { type CompanyWords, profileOf, QUESTIONS } from './company-words.ts'
import { useFinishSetup } from './finish-setup.ts'
import styles from './setup.module.css'

const answers = ownDrafts<CompanyWords>('qv:setup-by-hand')

/** Setup without an agent. What matters next is what the first initiative begins with. */
export function ByHand({ alone = false }: { alone?: boolean }) {
  const leadOn = useLeadOnFromGone()
  const { finish, finishing, error } = useFinishSetup()
  const objective = useComposerDraft('new-initiative', 'new')
  const answer = useOwnDraft(answers, 'words')
  const words = answer.value ?? {}

  async function submit(event: FormEvent) {
    event.preventDefault()
    const goOn = leadOn()
    if (!(await finish(profileOf(words)))) return
    answer.clear()
    if (words.next?.trim() && !objective.value) objective.setValue(words.next.trim())
    goOn('/initiatives/new')
  }

  return (
    <Section label={alone ? 'Say it in your own words' : 'Or say it in your own words'}>
      <form className={styles.form} onSubmit={submit}>
        {QUESTIONS.map(({ id, label, ...question }, at) => (
          <TextArea
            key={id}
            label={label}
            autoFocus={alone && at === 0}
            hint={'hint' in question ? question.hint : undefined}
            value={words[id] ?? ''}
            onChange={event => answer.write({ ...words, [id]: event.target.value })}
          />
        ))}
        <div className={styles.action}>
          <Button
            type="submit"
            variant={alone ? 'primary' : 'secondary'}
            disabled={!words.offer?.trim()}
            busy={finishing}
            busyLabel="Saving…"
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
      </form>
    </Section>
  )
}
