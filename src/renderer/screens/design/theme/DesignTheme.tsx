/*
 * Fills the Theme drawer: the theme's origin, failures and progress, a box to change it in words,
 * the waiting proposal, the codebases and the design notes. The theme comes with the screen's
 * snapshot, the notes from a query of their own, and the current operation and its error from the
 * actions. Buttons call the actions, which refresh the snapshot, and the drawer then shows the
 * outcome from there.
 */
import type { Promotion, ThemeSnapshot, WorkingDoc } from '@shared/studio/theme.ts'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Drawer } from '../../../components/layout/Drawer.tsx'
import { Section } from '../../../components/Section.tsx'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { counted } from '../../../lib/counted.ts'
import type { DesignScreen } from '../design-screen.ts'
import { safeMessage } from '../studio/bridge.ts'
import { CodebaseRow } from './CodebaseRow.tsx'
import { useDesignNotes } from './design-notes.data.ts'
import { ThemeProposal } from './ThemeProposal.tsx'
import styles from './theme.module.css'
import type { ThemeActions } from './theme-actions.ts'

/** The workspace's theme and design notes. */
export function DesignTheme({ screen, actions }: { screen: DesignScreen; actions: ThemeActions }) {
  const { theme } = screen.snapshot
  const { operation } = actions
  const notes = useDesignNotes(screen.workspaceSlug)
  // The snapshot's own flag counts too, so the controls stay blocked during a run even when no
  // operation of this window is under way. Applying and discarding are left out; they are passed
  // to the proposal as busy.
  const running = operation === 'extracting' || operation === 'changing' || theme.run.running
  // One message at a time: an action's error goes before the run's, and the run's before that of
  // the notes. "Read again" depends on the run's error alone, whichever message is shown.
  const failure = actions.error ?? theme.run.error ?? (notes.error && safeMessage(notes.error))
  // Does nothing while the screen is locked. A failure goes into the actions' error, so it appears
  // in the same alert as those of the theme.
  const resolve = (note: Promotion, accept: boolean) => {
    if (!screen.isLocked()) void notes.resolve(note, accept).catch(actions.setError)
  }
  return (
    <Drawer label="Theme" width={340} onClose={() => screen.setDrawer(null)}>
      <div className={styles.panel}>
        <p className={styles.source} data-set={theme.source !== null || undefined}>
          <span>{provenance(theme)}</span>
          {theme.source && <small>{counted(theme.fontFaces.length, 'font')}</small>}
        </p>
        {!theme.source && (
          <p className={styles.quiet}>
            New screens take their colours, type and spacing from the theme. Describe it, or read it from your
            product’s code.
          </p>
        )}
        {failure && (
          <div role="alert" className={styles.failure}>
            {failure.startsWith(INVALID) && <p>{UNFINISHED}</p>}
            <p>{failure}</p>
            {theme.run.error && (
              <Button size="small" disabled={running} onClick={() => void actions.readAgain()}>
                Read again
              </Button>
            )}
          </div>
        )}
        {running && (
          <p role="status" className={styles.progress}>
            {operation === 'changing' ? 'Changing the theme…' : 'Reading the theme…'}
          </p>
        )}
        <ChangeTheme running={running} onChange={actions.change} />
        {theme.proposal && (
          <ThemeProposal
            key={theme.proposal.id}
            proposal={theme.proposal}
            busy={operation === 'applying' || operation === 'discarding'}
            onApply={() => void actions.apply(theme.proposal!.id)}
            onDiscard={() => void actions.discard(theme.proposal!.id)}
          />
        )}
        <Section label="Read from a codebase">
          <div className={styles.stack}>
            {theme.codebases.length === 0 && <p className={styles.quiet}>No references yet.</p>}
            {theme.codebases.map(codebase => (
              <CodebaseRow key={codebase.id} codebase={codebase} running={running} actions={actions} />
            ))}
            <Button disabled={running} onClick={() => void actions.addCodebase()}>
              Add codebase…
            </Button>
          </div>
        </Section>
        {notes.promotions && notes.promotions.length > 0 && (
          <Section label={`Promotions · ${notes.promotions.length} from the session`}>
            {notes.promotions.map(note => (
              <article key={note.id} className={styles.note}>
                <Chip>{KINDS[note.kind]}</Chip>
                <p>{note.text}</p>
                <p className={styles.quiet}>{note.why}</p>
                <div className={styles.buttons}>
                  <Button size="small" onClick={() => resolve(note, false)}>
                    Dismiss
                  </Button>
                  <Button size="small" onClick={() => resolve(note, true)}>
                    Accept
                  </Button>
                </div>
              </article>
            ))}
          </Section>
        )}
        {notes.working && <WorkingDesign doc={notes.working} />}
      </div>
    </Drawer>
  )
}

/** Followed by names of variables, which only its author can put right. */
const INVALID = 'The theme run did not produce a valid theme'
/**
 * Stands above the failure and doesn't replace it, when the message begins with INVALID.
 */
const UNFINISHED = 'The designer left the theme unfinished. Try again, or describe it in other words.'

/**
 * The chip looks its label up by note.kind, so a new kind of promotion needs an entry here.
 */
const KINDS = { like: 'Like', dislike: 'Dislike', graveyard: 'Graveyard' }

/**
 * A null source becomes undefined through the optional chaining, so the first case covers a
 * workspace without a theme. The default takes each kind not listed and calls it an instruction; a
 * kind with a name of its own needs a case before it.
 */
function provenance({ source }: ThemeSnapshot) {
  switch (source?.kind) {
    case undefined:
      return 'No theme yet'
    case 'codebase':
      return source.codebaseName
    case 'imported-design':
      return `Imported · ${source.setName}`
    default:
      return 'Changed by instruction'
  }
}

/**
 * One store for the module; the box below uses its single entry "new".
 */
const instructions = ownDrafts<string>('qv:theme-change')

/** The words stay until the studio has made a proposal of them. */
function ChangeTheme({ running, onChange }: { running: boolean; onChange: ThemeActions['change'] }) {
  const draft = useOwnDraft(instructions, 'new')
  // The textarea is controlled, so a draft that doesn't exist yet has to become a string.
  const text = draft.value ?? ''
  const propose = async () => {
    // Taken before the wait, so that what is cleared afterwards is tied to the words that were
    // sent and not to whatever the box holds by then.
    const sent = draft.capture()
    // onChange gives false when the screen is locked or the change failed, and the words then stay
    // for another try. Only the sent text is trimmed; the draft keeps its spaces while one types.
    if (await onChange(text.trim())) sent.clearIfUnchanged()
  }
  return (
    <Section label="Change the theme">
      <div className={styles.stack}>
        <textarea
          aria-label="Change the theme"
          placeholder="Warmer greys, and a rounder typeface"
          className={styles.text}
          value={text}
          disabled={running}
          onChange={({ target }) => draft.write(target.value)}
        />
        <Button disabled={running || !text.trim()} onClick={() => void propose()}>
          Propose
        </Button>
      </div>
    </Section>
  )
}

/**
 * Likes and dislikes are shown as they are, while an entry of the graveyard is an object of which
 * only its what is shown. Empty groups drop out: two likes and nothing else give a single group,
 * Likes.
 */
function WorkingDesign({ doc: { likes, dislikes, graveyard } }: { doc: WorkingDoc }) {
  const groups = [
    { name: 'Likes', entries: likes },
    { name: 'Dislikes', entries: dislikes },
    { name: 'Graveyard', entries: graveyard.map(({ what }) => what) },
  ].filter(({ entries }) => entries.length > 0)
  // Without this, the section's heading would stand over nothing.
  if (groups.length === 0) return null
  return (
    <Section label="Working design doc">
      {groups.map(({ name, entries }) => (
        <div key={name} className={styles.group}>
          <h4>{name}</h4>
          {entries.map((entry, index) => (
            <p key={index}>· {entry}</p>
          ))}
        </div>
      ))}
    </Section>
  )
}
